/**
 * Everything that a bot's rules can read and do. On the node this is the bot's community, in the editor's test mode a made-up
 * one.
 */
import type { BlockOf, Scope } from './blocks'

/** An event that can set off rules. It is stored as JSON while a run waits. */
export interface BotEvent {
  readonly kind: 'message' | 'join' | 'leave' | 'reaction' | 'button' | 'time' | 'every' | 'event_starts'
  /** The member whom the event is about; empty if there is none. */
  readonly memberId: string
  /** The channel in which it happened; empty if there is none. */
  readonly channelId: string
  readonly messageId: string
  /** The text of the message, the emoji, the button's id, or the time of day as "09:00". */
  readonly text: string
  /** True if the reaction was taken back. */
  readonly removed?: boolean
  /** The person who used a command or pressed a button. A direct message of the bot reaches them without an invitation. */
  readonly askedBy?: string
  /** The conversation in which it happened; undefined if it was in the bot's community. */
  readonly conversationId?: string
  /** The index of the "every …" trigger that is due. */
  readonly index?: number
}

/** An action that other people notice. Programs of API bots ask for actions in the same form. */
export type BotAction = BlockOf<
  'send' | 'reply' | 'react' | 'dm' | 'add_role' | 'remove_role' | 'timeout' | 'delete_message' | 'poll'
>

export type BotValue = number | string

export interface BotWorld {
  now(): number
  /** From 0 up to 1. */
  random(): number
  mention(memberId: string): string
  nameOf(memberId: string): string
  channelName(channelId: string): string
  hasRole(memberId: string, roleId: number): boolean
  joinedAt(memberId: string): number
  /** 0 if none was set. */
  value(scope: Scope, memberId: string, key: string): BotValue
  setValue(scope: Scope, memberId: string, key: string, value: BotValue): void
  /** Deletes a value of all members, and the community's own. */
  clear(key: string): void
  /** The members whose value isn't 0. */
  holders(key: string): readonly string[]
  act(action: BotAction, event: BotEvent): Promise<void>
  remind(text: string, minutes: number, event: BotEvent): Promise<void>
}
