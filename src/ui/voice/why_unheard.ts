/** Why nobody hears the person where they talk, whatever they send there; nothing while they may be heard. */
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
