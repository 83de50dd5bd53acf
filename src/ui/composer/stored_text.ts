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
import { ComposerText, type DraftContent } from './composer_text'

const isText = (text: string) => text.trim() !== ''

export class StoredText extends ComposerText {
  /** The message that is replied to. */
  @observableRef accessor replyTo: core.LineView | undefined = undefined
  /** What was taken out of the field to be sent, until the core has stored it. */
  @observableShallow private accessor beingSent: DraftContent[] = []
  readonly #storeNow: readonly (() => void)[]

  constructor(
    home: HomeScreenState,
    owner: ViewState,
    /** The setting in which the text is stored. */
    key: string,
  ) {
    super(home)
    // a setting holds only text, so the core stores everything else separately
    this.#storeNow = [
      storeSoon(
        owner,
        () => this.#allText,
        (text) => remember(key, text),
      ),
      storeSoon(
        owner,
        // a flat list, because only its direct elements are compared to notice a change
        () => Object.values(this.#allButText).flat(),
        () => quietly(core.keepDraft({ key, draft: this.#allButText })),
      ),
    ]
    this.#load(key)
  }

  override take(): DraftContent {
    const { replyTo } = this
    this.replyTo = undefined
    return { ...super.take(), replyTo }
  }

  override putBack(content: DraftContent) {
    super.putBack(content)
    this.replyTo ??= content.replyTo
  }

  /** Stores something that was taken out of the field, until `stopStoring` is called for it. */
  keepStoring(content: DraftContent) {
    this.beingSent.push(content)
  }

  /** Called when the core has it, when it is back in its field, or when the person has discarded it. */
  stopStoring(content: DraftContent) {
    this.beingSent = this.beingSent.filter((other) => other !== content)
    for (const store of this.#storeNow) store()
  }

  get #allText() {
    return [...this.beingSent.map(({ written }) => written.text), this.text].filter(isText).join('\n')
  }

  get #allButText(): core.DraftView {
    const { beingSent, attachments, replyTo } = this
    const attached = [...beingSent.map((content) => content.attached), attachments.attached]
    return {
      replyTo: beingSent.find((content) => content.replyTo)?.replyTo ?? replyTo,
      pictures: attached
        .flatMap(({ picture, morePictures = [] }) => (picture ? [picture, ...morePictures] : morePictures))
        .map(({ bytes }) => bytes),
      gif: attached.find(({ gif }) => gif)?.gif,
      files: attached.flatMap(({ files }) => files),
    }
  }

  /** Puts the stored text before anything that was written while it was being loaded. */
  async #load(key: string) {
    const [text, parts] = await Promise.all([recall(key), quietly(core.keptDraft({ key }))])
    const attached = parts ? await restoreAttached(parts) : { files: [] }
    // `mentionIds` isn't stored: `encoded` finds people by their full names
    this.putBack({ written: { text, mentionIds: new Map() }, attached, replyTo: parts?.replyTo })
  }
}
