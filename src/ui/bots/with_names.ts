/** Replaces the ids of channels and roles by their names, in the core's sentences about what a block does. */
import type { BotTargets } from './block_fields'

export const withNames = (sentence: string, { channels, roles }: BotTargets) =>
  sentence
    .replace(/#([a-z0-9]{26})\b/g, (unchanged, id) => {
      const channel = channels.find(({ channelId }) => channelId === id)
      return channel ? `#${channel.name}` : unchanged
    })
    // only after "the role": elsewhere, "@5" is text that the bot writes
    .replace(/\bthe role @(\d+)/g, (unchanged, id) => {
      const role = roles.find(({ roleId }) => roleId === Number(id))
      return role ? `the role @${role.name}` : unchanged
    })
