/** A text that is being written. It knows which people its "@" names mean, and suggests names, emoji and commands. */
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

/** A text as it was typed, with the ids of the people that its "@" names mean. */
export interface WrittenText {
  readonly text: string
  readonly mentionIds: MentionIds
}

/** What a draft holds. */
export interface DraftContent {
  readonly written: WrittenText
  readonly attached: Attached
  /** The message that this one replies to. Only a `StoredText` has it. */
  readonly replyTo?: core.LineView
}

/** Each "@" can become a mention, which is sent as "<@", an id and ">". That is shorter than this. */
const longestMention = 32

export class ComposerText {
  @observable accessor text = ''
  /** The last change of the text, which suggestions are made for. Undefined if the person has closed the suggestions. */
  @observableRef private accessor typed: Typed | undefined = undefined
  /**
   * The suggestion that Enter inserts. For commands it is -1 until the person selects one, so that Enter sends the command as
   * it was typed.
   */
  @observable accessor selectedIndex = 0
  /** The text's field, set by the view. */
  field: HTMLTextAreaElement | undefined
  readonly attachments = new Attachments()
  #mentionIds: MentionIds = new Map()

  constructor(protected readonly home: HomeScreenState) {}

  @computed get isEmpty() {
    return this.text.trim() === ''
  }

  /** Whether there is a text or an attachment. */
  @computed get hasContent() {
    return !this.isEmpty || !this.attachments.isEmpty
  }

  /**
   * How many characters have to be removed before the text can be sent. Mentions are sent as ids, which may be longer than
   * names.
   */
  @computed get tooLongBy() {
    const longest = core.maxMessageLength()
    // short texts aren't encoded, because this runs at each key press
    const mayBeTooLong = this.text.length + longestMention * this.text.split('@').length > longest
    return mayBeTooLong ? Math.max(0, this.encoded.length - longest) : 0
  }

  @computed get canSend() {
    return this.hasContent && this.tooLongBy === 0
  }

  /** The text as it is sent: names that were chosen, or written in full, become mentions. */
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
      this.selectedIndex = commandQueryAt(typed) ? -1 : 0
    })
  }

  /** Selects the next suggestion (`step` 1) or the previous one (-1). After the last one comes the first. */
  moveSelection(step: number) {
    const { length } = this.suggestions
    this.selectedIndex = this.selectedIndex < 0 && step < 0 ? length - 1 : (this.selectedIndex + step + length) % length
  }

  /** Replaces what was typed with a suggestion, by default the selected one. */
  pick(suggestion = this.suggestions[this.selectedIndex]) {
    const { field, query } = this
    if (!query || !suggestion || !field) return
    const { start } = query
    const before = { text: field.value, cursor: field.selectionEnd }
    const after = insertSuggestion(before, start, suggestion, this.#mentionIds)
    field.focus()
    field.setSelectionRange(start, before.cursor)
    // as if it was typed, so that the usual keys undo it
    document.execCommand('insertText', false, after.text.slice(start, after.cursor))
  }

  closeSuggestions() {
    this.typed = undefined
  }

  /** Empties the field, and returns what was in it. */
  take(): DraftContent {
    const written = { text: this.text, mentionIds: this.#mentionIds }
    this.#mentionIds = new Map()
    return runInAction(() => {
      this.text = ''
      this.typed = undefined
      return { written, attached: this.attachments.take() }
    })
  }

  /** Puts back what couldn't be sent, before the text that was written since. */
  putBack({ written: { text, mentionIds }, attached }: DraftContent) {
    this.#mentionIds = new Map([...mentionIds, ...this.#mentionIds])
    runInAction(() => {
      this.text = [text, this.text].filter((part) => part.trim() !== '').join('\n')
      this.attachments.putBack(attached)
    })
  }

  /** People for "@", the community's own emoji for ":", commands of its bots for "/". Updated when more of them are loaded. */
  @computed get suggestions(): readonly Suggestion[] {
    const { typed, query, home } = this
    if (!typed || !query) return []
    const sign = typed.text[query.start]
    if (sign === '/') return commandSuggestions(query.query, home.botCommands.offered)
    if (sign === '@') return mentionSuggestions(query.query, home.data.members, this.#mayMentionEveryone)
    return emojiSuggestions(query.query, CommunityEmojis.usableItems(this.communityId, 'emoji'))
  }

  @computed private get query(): Query | undefined {
    const { typed } = this
    return typed && (commandQueryAt(typed) ?? mentionQueryAt(typed) ?? emojiQueryAt(typed))
  }

  get gifsOffered() {
    return this.home.composer.gifsOffered
  }

  /** Empty if no community or conversation is open. */
  get communityId() {
    return this.home.place.communityId ?? ''
  }

  get #mayMentionEveryone() {
    return this.home.place.currentChannel?.canMentionEveryone ?? false
  }
}
