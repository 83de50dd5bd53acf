/** A text being written: it knows whom its "@" names mean, and offers names while one is typed. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { CommunityEmojis } from '../emoji/community_emojis'
import type { HomeScreenState } from '../home/home_screen_state'
import { encodeMentions, type MentionIds, namedMembers } from '../messages/mentions'
import { type Attached, Attachments } from './attachments'
import {
  commandQueryAt,
  commandSuggestions,
  emojiQueryAt,
  emojiSuggestions,
  insertSuggestion,
  mentionQueryAt,
  mentionSuggestions,
  type Query,
  type Suggestion,
  type Typed,
} from './suggestions'

/** A text with the people that its names mean. */
export interface Written {
  readonly text: string
  readonly mentionIds: MentionIds
}

/** All that stood in a field and beside it. */
export interface Writing {
  readonly written: Written
  readonly attached: Attached
  readonly replyTo?: core.LineView
}

export class ComposerText {
  @observable accessor text = ''
  /** What was typed last, unless nobody wants it completed. */
  @observableRef private accessor typed: Typed | undefined = undefined
  /** The suggestion that Enter takes. None of the commands, until somebody goes to one: a whole command is just sent. */
  @observable accessor chosen = 0
  /** Where it is written, set by the view. */
  field: HTMLTextAreaElement | undefined
  readonly attachments = new Attachments()
  #mentionIds: MentionIds = new Map()

  constructor(protected readonly home: HomeScreenState) {}

  @computed get isEmpty() {
    return this.text.trim() === ''
  }

  /** There is something to send. */
  @computed get holdsMessage() {
    return !this.isEmpty || !this.attachments.isEmpty
  }

  /** How many characters have to go before it can be sent. A person's id may be longer than their name. */
  @computed get tooLongBy() {
    const mostGrowth = 32 * this.text.split('@').length
    const longest = core.maxMessageLength()
    return this.text.length + mostGrowth > longest ? Math.max(0, this.encoded.length - longest) : 0
  }

  @computed get canSend() {
    return this.holdsMessage && this.tooLongBy === 0
  }

  /** The text to send, in which names that were picked, or written whole, are people again. */
  get encoded() {
    const text = this.text.trim()
    const named = namedMembers(text, this.home.data.members)
    return encodeMentions(text, new Map([...named, ...this.#mentionIds]), this.#mayMentionEveryone)
  }

  /** The person changed the text. */
  type(typed: Typed) {
    runInAction(() => {
      this.text = typed.text
      this.typed = typed
      this.chosen = commandQueryAt(typed) ? -1 : 0
    })
  }

  /** Goes through the suggestions, round and round. */
  choose(step: number) {
    const { length } = this.suggestions
    this.chosen = this.chosen < 0 && step < 0 ? length - 1 : (this.chosen + step + length) % length
  }

  pick(suggestion = this.suggestions[this.chosen]) {
    const { field, query } = this
    if (!query || !suggestion || !field) return
    const { start } = query
    const typed = { text: field.value, cursor: field.selectionEnd }
    const after = insertSuggestion(typed, start, suggestion, this.#mentionIds)
    field.focus()
    field.setSelectionRange(start, typed.cursor)
    // as if it was typed, so that the usual keys undo it
    document.execCommand('insertText', false, after.text.slice(start, after.cursor))
  }

  closeSuggestions() {
    this.typed = undefined
  }

  /** Hands everything over and leaves the field empty. */
  take(): Writing {
    const written = { text: this.text, mentionIds: this.#mentionIds }
    this.#mentionIds = new Map()
    return runInAction(() => {
      this.text = ''
      this.typed = undefined
      return { written, attached: this.attachments.take() }
    })
  }

  /** Brings back what could not be sent: the text in front of what was written meanwhile. */
  putBack({ written: { text, mentionIds }, attached }: Writing) {
    this.#mentionIds = new Map([...mentionIds, ...this.#mentionIds])
    runInAction(() => {
      this.text = [text, this.text].filter((part) => part.trim() !== '').join('\n')
      this.attachments.putBack(attached)
    })
  }

  /** People for an "@", the community's own emoji for a ":", what its bots can do for a "/": also those that are known only later. */
  @computed get suggestions(): readonly Suggestion[] {
    const { typed, query, home } = this
    if (!typed || !query) return []
    const sign = typed.text[query.start]
    if (sign === '/') return commandSuggestions(query.query, home.botCommands.offered)
    if (sign === '@') return mentionSuggestions(query.query, home.data.members, this.#mayMentionEveryone)
    return emojiSuggestions(query.query, CommunityEmojis.itemsOfKind(this.communityId, 'emoji'))
  }

  @computed private get query(): Query | undefined {
    const { typed } = this
    return typed && (commandQueryAt(typed) ?? mentionQueryAt(typed) ?? emojiQueryAt(typed))
  }

  get gifsOffered() {
    return this.home.composer.gifsOffered
  }

  get communityId() {
    return this.home.place.community ?? ''
  }

  get #mayMentionEveryone() {
    return this.home.place.currentChannel?.canMentionEveryone ?? false
  }
}
