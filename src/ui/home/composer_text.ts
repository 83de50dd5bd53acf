/** A text being written: it knows whom its "@" names mean, and offers names while one is typed. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import { encodeMentions, type MentionIds } from '../message/mentions'
import {
  insertMention,
  type MentionSuggestion,
  mentionQueryAt,
  mentionSuggestions,
  type Query,
  type Typed,
} from '../message/suggestions'
import type { HomeScreenState } from './home_screen_state'

/** A text with the people that its names mean. */
export interface Written {
  readonly text: string
  readonly mentionIds: MentionIds
}

export class ComposerText {
  @observable accessor text = ''
  @observableRef accessor suggestions: readonly MentionSuggestion[] = []
  /** The suggestion that Enter takes. */
  @observable accessor chosen = 0
  /** Where it is written, set by the view. */
  field: HTMLTextAreaElement | undefined
  #mentionIds: MentionIds = new Map()
  #query: Query | undefined

  constructor(protected readonly home: HomeScreenState) {}

  @computed get isEmpty() {
    return this.text.trim() === ''
  }

  /** The text to send, in which the names that were picked are people again. */
  get encoded() {
    return encodeMentions(this.text.trim(), this.#mentionIds, this.#mayMentionEveryone)
  }

  /** The person changed the text. */
  type(typed: Typed) {
    const query = mentionQueryAt(typed)
    runInAction(() => {
      this.text = typed.text
      this.#query = query
      this.suggestions = query ? mentionSuggestions(query.query, this.home.data.members, this.#mayMentionEveryone) : []
      this.chosen = 0
    })
  }

  /** Goes through the suggestions, round and round. */
  choose(step: number) {
    const { length } = this.suggestions
    this.chosen = (this.chosen + step + length) % length
  }

  pick(suggestion = this.suggestions[this.chosen]) {
    const { field } = this
    if (!this.#query || !suggestion || !field) return
    const { start } = this.#query
    const typed = { text: field.value, cursor: field.selectionEnd }
    const after = insertMention(typed, start, suggestion, this.#mentionIds)
    field.focus()
    field.setSelectionRange(start, typed.cursor)
    // as if it was typed, so that the usual keys undo it
    document.execCommand('insertText', false, after.text.slice(start, after.cursor))
  }

  closeSuggestions() {
    this.suggestions = []
  }

  /** Hands the text over and leaves the field empty. */
  take(): Written {
    const written = { text: this.text, mentionIds: this.#mentionIds }
    runInAction(() => {
      this.text = ''
      this.suggestions = []
    })
    this.#mentionIds = new Map()
    return written
  }

  /** Brings back what could not be sent, in front of what was written meanwhile. */
  putBack({ text, mentionIds }: Written) {
    this.#mentionIds = new Map([...mentionIds, ...this.#mentionIds])
    this.text = this.isEmpty ? text : `${text}\n${this.text}`
  }

  get #mayMentionEveryone() {
    return this.home.data.moderation?.perms.mentionEveryone ?? false
  }
}
