/**
 * A text that is being written, with its attachments. It is stored until it is sent or the person discards it, so that nothing
 * is lost in a restart or when the core refuses it.
 */
import { observableRef, observableShallow } from 'mobx'
import * as core from '../../core_bridge/core'
import { recall, remember } from '../../core_bridge/memory'
import { quietly } from '../../core_bridge/quietly'
import { storeSoon } from '../../toolkit/store_soon'
import type { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { restoreAttached } from './attachments'
import { ComposerText, type Writing } from './composer_text'

const isText = (text: string) => text.trim() !== ''

export class StoredText extends ComposerText {
  /** The message that is replied to. */
  @observableRef accessor replyTo: core.LineView | undefined = undefined
  /** What was taken out of the field to be sent, until the core has stored it. */
  @observableShallow private accessor beingSent: Writing[] = []
  readonly #storeNow: readonly (() => void)[]

  constructor(
    home: HomeScreenState,
    owner: ViewState,
    /** The setting in which the text is stored. */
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

  /** Stores something that was taken out of the field, until `stopStoring` is called for it. */
  keepStoring(writing: Writing) {
    this.beingSent.push(writing)
  }

  /** Called when the core has it, when it is back in its field, or when the person has discarded it. */
  stopStoring(writing: Writing) {
    this.beingSent = this.beingSent.filter((other) => other !== writing)
    for (const store of this.#storeNow) store()
  }

  get #all(): readonly Writing[] {
    const { text, attachments, replyTo } = this
    return [...this.beingSent, { written: { text, mentionIds: new Map() }, attached: attachments.attached, replyTo }]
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

  /** Puts the stored text before anything that was written while it was being loaded. */
  async #load(key: string) {
    const [text, parts] = await Promise.all([recall(key), quietly(core.keptDraft({ key }))])
    const attached = parts ? await restoreAttached(parts) : { files: [] }
    this.putBack({ written: { text, mentionIds: new Map() }, attached, replyTo: parts?.replyTo })
  }
}
