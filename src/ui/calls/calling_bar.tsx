/** Shown above a conversation while the user is calling its people. */
import HangUpIcon from '@mui/icons-material/CallEndRounded'
import RingingIcon from '@mui/icons-material/RingVolumeRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { ChannelContext } from '../channels/channel_context'
import style from './calls.module.css'

export const CallingBar = observer(({ home, community }: ChannelContext) => {
  const l = useL()
  const { outgoing } = home.calls
  if (outgoing?.event.conversation !== community.communityId) return null
  return (
    <div role="status" data-key="calling-bar" className={style.calling}>
      <RingingIcon />
      <span className={style.whom}>{l.callCalling(outgoing.title)}</span>
      {/* leaving the voice channel also stops the ringing */}
      <Button data-key="call-cancel" startIcon={<HangUpIcon />} onClick={() => home.voice.leaveVoice()}>
        {l.actionCancel}
      </Button>
    </div>
  )
})
