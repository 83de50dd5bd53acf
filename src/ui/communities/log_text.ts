/** The text for each entry of a community's moderation log. */
import type { LoggedAction, ModLogEntryView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { durationText } from '../../l10n/times'
import { timeoutLengthLabel } from '../people/timeout_length'

/**
 * Makes the sentence for one entry. `name` is the actor, added by `logText`: some lines take just
 * the fields they need, the others hand the whole entry to the message.
 */
type Line = (l: L, entry: ModLogEntryView & { readonly name: string }) => string

/**
 * Only the kinds with a text of their own. For another one the lookup gives undefined, and the
 * line for `channel_kind` falls back to `modLogKindText`.
 */
const kindLines: Readonly<Record<string, 'modLogKindForum' | 'modLogKindAnnouncement'>> = {
  forum: 'modLogKindForum',
  announcement: 'modLogKindAnnouncement',
}

/** What an entry's `number` means depends on its action: seconds, or which of several changes was made. */
const lines: Readonly<Record<LoggedAction, Line>> = {
  other: (l, { name }) => l.modLogOther(name),
  created: (l, { name }) => l.modLogCommunityCreated(name),
  renamed: (l, { name }) => l.modLogCommunityRenamed(name),
  picture: (l, { name }) => l.modLogCommunityPicture(name),
  kick: (l, entry) => l.modLogKicked(entry),
  ban: (l, entry) => l.modLogBanned(entry),
  unban: (l, entry) => l.modLogUnbanned(entry),
  role_created: (l, entry) => l.modLogRoleCreated(entry),
  role_changed: (l, entry) => l.modLogRoleChanged(entry),
  role_given: (l, entry) => l.modLogRoleGiven(entry),
  role_taken: (l, entry) => l.modLogRoleTaken(entry),
  channel_created: (l, entry) => l.modLogChannelCreated(entry),
  channel_changed: (l, entry) => l.modLogChannelReaders(entry),
  channel_renamed: (l, entry) => l.modLogChannelRenamed(entry),
  // `number` is the interval in seconds here, and 0 means that slow mode was turned off.
  slow_mode: (l, entry) =>
    entry.number === 0
      ? l.modLogSlowModeOff(entry)
      : l.modLogSlowMode({ ...entry, interval: durationText(entry.number, l) }),
  pin: (l, entry) => l.modLogPinned(entry),
  unpin: (l, entry) => l.modLogUnpinned(entry),
  topic: (l, entry) => l.modLogTopic(entry),
  layout: (l, { name }) => l.modLogChannelList(name),
  moved: (l, { name }) => l.modLogMovedNode(name),
  owner: (l, entry) => l.modLogHandedOver(entry),
  nick: (l, entry) => l.modLogNickname(entry),
  overwrite: (l, entry) => l.modLogChannelPermissions(entry),
  // `number` tells the changes apart: 1 for raid mode turned on, 2 for turned off, and other
  // values for a change of the protection in general.
  protection: (l, { name, number }) =>
    number === 1 ? l.modLogRaidMode(name) : number === 2 ? l.modLogRaidModeOff(name) : l.modLogProtection(name),
  filters: (l, { name }) => l.modLogFilters(name),
  // `number` is in seconds, shown as whole minutes and rounded down: 300 gives 5, and so does 359.
  // With 0, no channel is named.
  afk: (l, { name, channel, number }) =>
    number === 0
      ? l.afkLogOff(name)
      : l.afkLogMadeChannel({ user: name, channel, duration: l.unitMinutes(Math.floor(number / 60)) }),
  // `member` holds the bot here; 1 means it may now read the channel, other values that it no
  // longer may.
  bot_access: (l, { name, member, channel, number }) =>
    (number === 1 ? l.botReadAllowedLog : l.botReadStoppedLog)({ user: name, bot: member, channel }),
  timeout: (l, entry) => l.modLogTimeout({ ...entry, duration: timeoutLengthLabel(l, entry.number) }),
  timeout_ended: (l, entry) => l.modLogTimeoutEnded(entry),
  // `role` holds the channel's new kind here
  channel_kind: (l, entry) => l[kindLines[entry.role] ?? 'modLogKindText'](entry),
  forum_tags: (l, entry) => l.modLogTags(entry),
  server_mute: (l, entry) => l.modLogServerMuted(entry),
  server_unmute: (l, entry) => l.modLogServerUnmuted(entry),
  server_deafen: (l, entry) => l.modLogServerDeafened(entry),
  server_undeafen: (l, entry) => l.modLogServerUndeafened(entry),
}

export const logText = (l: L, entry: ModLogEntryView) => {
  // the core doesn't translate the name of this role
  const role = entry.role === 'everyone' ? l.roleEveryone : entry.role
  // `role` comes after the spread, so it replaces the entry's own in the copy; the entry itself
  // isn't changed. Because `lines` is typed by `LoggedAction`, a new action doesn't compile until
  // it has a line.
  return lines[entry.action](l, { ...entry, role, name: entry.actor })
}
