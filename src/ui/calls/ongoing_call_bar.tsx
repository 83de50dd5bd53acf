/** Shown above a conversation if others are in its call and the user isn't: who is there, and a button for joining. */
import TalkingIcon from '@mui/icons-material/HeadsetMicOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { ChannelContext } from '../channels/channel_context'
import style from './calls.module.css'

export const OngoingCallBar = observer(({ home, community }: ChannelContext) => {
  const l = useL()
  if (community.kind === 'community') return null
  const people = home.calls.othersIn(community)
  if (people.length === 0) return null
  return (
    <div role="status" data-key="ongoing-call" className={style.calling}>
      <TalkingIcon />
      <span className={style.whom}>{people.map(({ name }) => name).join(', ')}</span>
      <Button data-key="ongoing-call-join" onClick={() => home.calls.startOrJoinCall(community)}>
        {l.communityJoin}
      </Button>
    </div>
  )
})
