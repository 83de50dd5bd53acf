/** Names the permission that a bot needs, by its word in the bot's rules. */
import type { L } from './gen/l'

export const needLabel = (l: L, need: string) => {
  const labels: Readonly<Record<string, string>> = {
    send: l.permSendMessages,
    react: l.botPermissionReact,
    manage_roles: l.permManageRoles,
    manage_messages: l.permManageMessages,
  }
  return labels[need] ?? l.permKickMembers // the need "kick"
}
