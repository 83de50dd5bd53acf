/** The card for an incoming call, which is shown over everything else. */
import HangUpIcon from '@mui/icons-material/CallEndRounded'
import CallIcon from '@mui/icons-material/CallRounded'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import { when } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useRef } from 'react'
import { useL } from '../../l10n/use_l'
import { motionOf } from '../../toolkit/motion'
import { writing } from '../../toolkit/writing'
import type { HomeScreenState } from '../home/home_screen_state'
import { Avatar } from '../parts/avatar'
import style from './calls.module.css'

/**
 * The card takes the keyboard focus itself, not one of its buttons, because the next key may have been meant for something
 * else. If the person is typing, it takes the focus when they stop.
 */
const Card = ({ children }: { readonly children: ReactNode }) => {
  const card = useRef<HTMLDivElement>(null)
  useEffect(
    () =>
      when(
        () => !writing.isNow,
        () => card.current?.focus(),
      ),
    [],
  )
  return (
    <div ref={card} data-key="incoming-call" tabIndex={-1} className={style.card}>
      {children}
    </div>
  )
}

export const IncomingCallCard = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { calls } = home
  const { incoming } = calls
  if (!incoming) return null
  const { event, title } = incoming
  const peopleInCall = home.voiceRooms.calls.get(event.conversation) ?? []
  const caller = peopleInCall.find(({ userId }) => userId === event.from)?.name ?? title
  return (
    <Dialog
      open
      // a click beside the card may be a mistake, so it doesn't decline
      onClose={(_event, reason) => reason === 'escapeKeyDown' && calls.declineCall()}
      transitionDuration={motionOf('dialog')}
      disableAutoFocus
      disableEnforceFocus={writing.isNow}
      slotProps={{ paper: { 'aria-label': l.callFrom(title), role: 'alertdialog' } }}
    >
      <Card>
        <Avatar id={event.from} name={caller} size={72} />
        <p className={style.caller}>{title}</p>
        {/* in a group, this names the person who calls */}
        <p className={style.incoming}>{caller === title ? l.callIncoming : l.callFrom(caller)}</p>
        <div className={style.answers}>
          <Button
            data-key="call-decline"
            variant="contained"
            color="error"
            startIcon={<HangUpIcon />}
            onClick={() => calls.declineCall()}
          >
            {l.callDecline}
          </Button>
          <Button
            data-key="call-accept"
            variant="contained"
            startIcon={<CallIcon />}
            onClick={() => calls.acceptCall()}
          >
            {l.callAccept}
          </Button>
        </div>
      </Card>
    </Dialog>
  )
})
