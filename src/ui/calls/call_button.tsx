/** The button that calls the people of a conversation, or hangs up. */
import HangUpIcon from '@mui/icons-material/CallEndRounded'
import CallIcon from '@mui/icons-material/CallOutlined'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import type { ChannelContext } from '../channels/channel_context'
import { IconAction } from '../parts/icon_action'
import { callChannel } from './home_calls'

const callText = (l: L, readiness: string | undefined) => {
  if (readiness === 'alone') return l.callNobodyThere
  if (readiness === 'old_app') return l.callPeerNeedsUpdate
  return readiness === 'old_node' ? l.callServerNeedsUpdate : l.callStart
}

export const CallButton = observer(({ home, community }: ChannelContext) => {
  const l = useL()
  const { calls, voice } = home
  const { communityId, kind } = community
  const channelId = callChannel(community)
  // checked again after each change, since people join and leave the conversation
  useEffect(() => {
    if (community.kind !== 'community') calls.checkCallReadiness(community.communityId)
  }, [calls, community])
  if (kind === 'community' || channelId === undefined) return null
  if (voice.inVoiceChannel({ communityId, channelId })) {
    // while the list of channels is hidden, a bar at the top of the window has this button
    if (!home.panels.channelsShown) return null
    return (
      <IconAction data-key="leave-call" label={l.callHangUp} color="error" onClick={() => voice.leaveVoice()}>
        <HangUpIcon />
      </IconAction>
    )
  }
  const readiness = calls.readinessOf(communityId)
  const isGoingOn = calls.othersIn(community).length > 0
  return (
    <IconAction
      data-key="start-call"
      label={isGoingOn ? l.voiceJoinAction : callText(l, readiness)}
      disabled={!isGoingOn && (readiness !== 'ready' || calls.outgoing !== undefined)}
      onClick={() => calls.startOrJoinCall(community)}
    >
      <CallIcon />
    </IconAction>
  )
})
