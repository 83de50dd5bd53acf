/**
 * A text being written, with what goes along. All of it is stored until it is sent or the person throws it away: no restart
 * takes it from them, and no core that refuses it.
 */
import { observableRef, observableShallow } from 'mobx'
import * as core from '../../core_bridge/core'
import { recall, remember } from '../../core_bridge/memory'
import { quietly } from '../../core_bridge/quietly'
import { storeSoon } from '../../toolkit/store_soon'
import type { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { attachedAgain } from './attachments'
import { ComposerText, type Writing } from './composer_text'

const isText = (text: string) => text.trim() !== ''

export class StoredText extends ComposerText {
  /** The message that is answered. */
  @observableRef accessor replyTo: core.LineView | undefined = undefined
  /** Taken to be sent, and kept by nobody else yet. */
  @observableShallow private accessor leaving: Writing[] = []
  readonly #storeNow: readonly (() => void)[]

  constructor(
    home: HomeScreenState,
    owner: ViewState,
    /** Names the text among the stored ones. */
    key: string,
  ) {
    super(home)
    this.#storeNow = [
      storeSoon(
        owner,
        () => this.#allText,
        (text) => remember(key, text),
      ),
      storeSoon(
        owner,
        () => Object.values(this.#allParts).flat(),
        () => quietly(core.keepDraft({ key, draft: this.#allParts })),
      ),
    ]
    this.#load(key)
  }

  override take(): Writing {
    const { replyTo } = this
    this.replyTo = undefined
    return { ...super.take(), replyTo }
  }

  override putBack(writing: Writing) {
    super.putBack(writing)
    this.replyTo ??= writing.replyTo
  }

  /** Something that was taken stays stored until it is let go. */
  keepUntilSent(writing: Writing) {
    this.leaving.push(writing)
  }

  /** It is safe elsewhere, back in its field, or thrown away. */
  confirmSent(writing: Writing) {
    this.leaving = this.leaving.filter((other) => other !== writing)
    for (const store of this.#storeNow) store()
  }

  get #all(): readonly Writing[] {
    const { text, attachments, replyTo } = this
    return [...this.leaving, { written: { text, mentionIds: new Map() }, attached: attachments.attached, replyTo }]
  }

  get #allText() {
    return this.#all
      .map(({ written }) => written.text)
      .filter(isText)
      .join('\n')
  }

  get #allParts(): core.DraftView {
    const attached = this.#all.map((writing) => writing.attached)
    return {
      replyTo: this.#all.find(({ replyTo }) => replyTo)?.replyTo,
      pictures: attached
        .flatMap(({ picture, more = [] }) => (picture ? [picture, ...more] : more))
        .map(({ bytes }) => bytes),
      gif: attached.find(({ gif }) => gif)?.gif,
      files: attached.flatMap(({ files }) => files),
    }
  }

  /** What was written before the stored text came stands behind it. */
  async #load(key: string) {
    const [text, parts] = await Promise.all([recall(key), quietly(core.keptDraft({ key }))])
    const attached = parts ? await attachedAgain(parts) : { files: [] }
    this.putBack({ written: { text, mentionIds: new Map() }, attached, replyTo: parts?.replyTo })
  }
}
