/** Why nobody can hear the person in their current channel; undefined if they can be heard. */
import type { L } from '../../l10n/gen/l'
import type { HomeScreenState } from '../home/home_screen_state'
import { voicePlace } from './voice_place'

export const whyUnheard = (l: L, home: HomeScreenState) => {
  const { serverMuted = false, afk = false } = home.voice.status ?? {}
  if (serverMuted) return l.voiceMutedByModerator
  if (afk) return l.afkNobodyCanTalk
  const { community, channel } = voicePlace(home) ?? {}
  return community?.kind === 'community' && !channel?.canSpeak ? l.voiceListenOnly : undefined
}
