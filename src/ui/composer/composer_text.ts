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

/** A text with the people that its names mean. */
export interface Written {
  readonly text: string
  readonly mentionIds: MentionIds
}

/** A text with its attachments, and the message that it replies to. */
export interface Writing {
  readonly written: Written
  readonly attached: Attached
  readonly replyTo?: core.LineView
}

export class ComposerText {
  @observable accessor text = ''
  /** The last change of the text, which suggestions are made for. Undefined if the person has closed the suggestions. */
  @observableRef private accessor typed: Typed | undefined = undefined
  /**
   * Index of the suggestion that Enter chooses. For commands it is -1 until the person selects one, so that Enter sends the
   * command as it was typed.
   */
  @observable accessor chosen = 0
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
    // a sent mention has 29 characters, so short texts needn't be encoded at each key press
    const mostGrowth = 32 * this.text.split('@').length
    const longest = core.maxMessageLength()
    return this.text.length + mostGrowth > longest ? Math.max(0, this.encoded.length - longest) : 0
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
      this.chosen = commandQueryAt(typed) ? -1 : 0
    })
  }

  /** Selects the next suggestion (`step` 1) or the previous one (-1). After the last one comes the first. */
  choose(step: number) {
    const { length } = this.suggestions
    this.chosen = this.chosen < 0 && step < 0 ? length - 1 : (this.chosen + step + length) % length
  }

  /** Replaces what was typed with a suggestion, by default the selected one. */
  pick(suggestion = this.suggestions[this.chosen]) {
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
  take(): Writing {
    const written = { text: this.text, mentionIds: this.#mentionIds }
    this.#mentionIds = new Map()
    return runInAction(() => {
      this.text = ''
      this.typed = undefined
      return { written, attached: this.attachments.take() }
    })
  }

  /** Puts back what couldn't be sent, before the text that was written since. */
  putBack({ written: { text, mentionIds }, attached }: Writing) {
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
    return this.home.place.communityId ?? ''
  }

  get #mayMentionEveryone() {
    return this.home.place.currentChannel?.canMentionEveryone ?? false
  }
}
