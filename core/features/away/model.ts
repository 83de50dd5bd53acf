/** The voice channel to which those are moved who went away from their computer. Nobody talks there. */
import { text, u32 } from '../../../src/core_bridge/wire'
import type { Community } from '../../model/community'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

/** A community has one row of these; without minutes nobody is moved. */
export const away = kind(37, 'community', growing({ channelId: field(1, text), minutes: field(2, u32) }))

export const minuteChoices = [0, 1, 5, 15, 30, 60]

export const isAwayChannel = (community: Community, channelId: string) => {
  const { channelId: chosen, minutes = 0 } = community.get(away, '') ?? {}
  return minutes > 0 && chosen === channelId
}
