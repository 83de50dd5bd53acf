/** What a bot acts in: on the node its community, in the editor's test mode a made-up one. */
import type { BlockOf, Scope } from './blocks'

/** What happened. It can be kept, to go on with later. */
export interface BotEvent {
  readonly kind: 'message' | 'join' | 'leave' | 'reaction' | 'button' | 'time' | 'every' | 'event_starts'
  /** Whom it is about; empty where it is nobody. */
  readonly memberId: string
  /** Where; empty where it is nowhere. */
  readonly channelId: string
  readonly messageId: string
  /** What was written, the emoji, the button, or the time of day as "09:00". */
  readonly text: string
  /** The reaction was taken back. */
  readonly removed?: boolean
  /** Whoever used a command or pressed a button: they want an answer. */
  readonly askedBy?: string
  /** It happened there, outside of the bot's community. */
  readonly conversationId?: string
  /** The block of a repeated trigger. */
  readonly index?: number
}

/** What others notice. Bots that are programs ask for the same, in the same words. */
export type Deed = BlockOf<
  'send' | 'reply' | 'react' | 'dm' | 'add_role' | 'remove_role' | 'timeout' | 'delete_message' | 'poll'
>

export type KeptValue = number | string

export interface BotWorld {
  now(): number
  /** From 0 up to 1. */
  random(): number
  mention(memberId: string): string
  nameOf(memberId: string): string
  channelName(channelId: string): string
  hasRole(memberId: string, roleId: number): boolean
  joinedAt(memberId: string): number
  /** 0 where none was set. */
  value(scope: Scope, memberId: string, key: string): KeptValue
  setValue(scope: Scope, memberId: string, key: string, value: KeptValue): void
  /** Forgets a value of everybody, and the community's own. */
  clear(key: string): void
  /** The members whose value isn't 0. */
  holders(key: string): readonly string[]
  act(deed: Deed, event: BotEvent): Promise<void>
  remind(text: string, minutes: number, event: BotEvent): Promise<void>
}
