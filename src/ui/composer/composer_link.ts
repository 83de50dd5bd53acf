/** The preview of the first link in a text that is being written. */
import { observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import type { ViewState } from '../../toolkit/view_state'

/** How long the text has to stay unchanged before the page is fetched: the address may not be complete yet. */
const typingPauseMs = 800

export class ComposerLink {
  @observableRef accessor preview: core.LinkPreviewView | undefined = undefined
  #address: string | undefined
  #cancelFetch: (() => void) | undefined
  /** Addresses whose preview the person removed. */
  readonly #unwanted = new Set<string>()

  constructor(private readonly owner: ViewState) {}

  /** Called when the text has changed. */
  update(text: string) {
    const address = core.findLink({ text })
    if (address === this.#address) return
    this.#address = address
    this.preview = undefined
    this.#cancelFetch?.()
    if (address === undefined || this.#unwanted.has(address)) return
    this.#cancelFetch = this.owner.after(typingPauseMs, async () => {
      const preview = await quietly(core.linkPreview({ address }))
      if (this.#address === address && !this.#unwanted.has(address)) this.preview = preview
    })
  }

  remove() {
    if (this.#address !== undefined) this.#unwanted.add(this.#address)
    this.preview = undefined
  }

  /** Returns the preview, and resets everything for the next message. */
  take() {
    const { preview } = this
    this.update('')
    this.#unwanted.clear()
    return preview
  }
}
