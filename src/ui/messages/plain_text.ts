/** Messages as plain text, for notifications, the inbox and quotes. */
import type { MentionView } from '../../core_bridge/core'
import { type Block, type Inline, parseBlocks } from './markup'
import { nameMentions } from './mentions'

/** The whole text of a run, including spoilers. */
export const rawInlineText = (run: Inline): string => {
  switch (run.kind) {
    case 'styled':
      return run.children.map(rawInlineText).join('')
    case 'link':
      return run.url
    default:
      return run.text
  }
}

const inlineText = (run: Inline): string => {
  if (run.kind !== 'styled') return rawInlineText(run)
  return run.mark === 'spoiler' ? '▒▒▒▒' : run.children.map(inlineText).join('')
}

const blockText = (block: Block) => (block.kind === 'codeBlock' ? block.code : block.runs.map(inlineText).join(''))

export const plainTextOf = (text: string, mentions?: readonly MentionView[]) =>
  nameMentions(parseBlocks(text).map(blockText).join('\n'), mentions)
