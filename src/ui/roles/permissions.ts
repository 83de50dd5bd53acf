/** The names of all permissions that a role can have: long ones for lists, short ones for summaries. */
import type { PermsView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'

export type Permission = keyof PermsView

/** For each permission, the names of the messages with its long and its short text. */
const words = {
  send: ['permSendMessages', 'permSummarySend'],
  invite: ['permInvitePeople', 'permSummaryInvite'],
  kick: ['permKickMembers', 'permSummaryKick'],
  ban: ['permBanMembers', 'permSummaryBan'],
  manageRoles: ['permManageRoles', 'permSummaryManage'],
  manageChannels: ['permManageChannels', 'permSummaryManage'],
  manageMessages: ['permManageMessages', 'permSummaryManage'],
  mentionEveryone: ['permMentionEveryone', 'permSummaryMention'],
  manageBots: ['permManageBotsAndWebhooks', 'permSummaryBots'],
  manageEvents: ['permManageEvents', 'permSummaryManage'],
  manageEmoji: ['manageEmojiStickersSounds', 'emojiWordLower'],
  moveMembers: ['permMoveVoiceMembers', 'permSummaryMove'],
  muteMembers: ['permServerMuteMembers', 'permSummaryMute'],
  deafenMembers: ['permServerDeafenMembers', 'permSummaryDeafen'],
} as const satisfies Record<Permission, readonly [keyof L, keyof L]>

/** What people with these permissions manage. In a summary it follows the word "manage". */
const managedThings: Partial<Record<Permission, (l: L) => string>> = {
  manageRoles: (l) => l.permTopicRoles,
  manageChannels: (l) => l.permTopicChannels,
  manageMessages: (l) => l.permTopicMessages,
  manageEvents: (l) => l.permTopicEvents,
}

export const permissions = Object.keys(words) as readonly Permission[]

export const permissionLabel = (l: L, permission: Permission) => l[words[permission][0]]

/** Returns, for example, "send, invite, manage (roles, channels)". */
export const permissionSummary = (l: L, perms: PermsView) => {
  const allowed = permissions.filter((permission) => perms[permission])
  if (allowed.length === 0) return l.permSummaryNone
  if (allowed.length === permissions.length) return l.permSummaryAll
  const managed = allowed.flatMap((permission) => managedThings[permission]?.(l) ?? [])
  const texts = new Set(allowed.map((permission) => l[words[permission][1]]))
  return [...texts].map((text) => (text === l.permSummaryManage ? `${text} (${managed.join(', ')})` : text)).join(', ')
}
