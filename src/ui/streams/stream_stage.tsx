/**
 * What somebody shares, in the middle of the window. The chat goes on below it; on the whole screen, and on a phone that lies
 * on its side, there is nothing else.
 */
import OwnWindowIcon from '@mui/icons-material/OpenInNewRounded'
import SmallWindowIcon from '@mui/icons-material/PictureInPictureAltRounded'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { Suspense } from 'react'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { chatView } from '../chat/chat_pane'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { friendsView } from '../people/friends_page'
import { StreamFrame } from './stream_frame'
import style from './stream_stage.module.css'
import { openStreamWindow } from './stream_window'

class Stage {
  /** It has the whole screen. */
  @observable accessor isFull = false

  get isAlone() {
    return this.isFull || (layout.isNarrow && layout.width > layout.height)
  }
}

const stage = new Stage()

/** A small window in front of all others; the browser may refuse it. */
const toggleSmallWindow = (control: Element) => {
  const isOpen = document.pictureInPictureElement !== null
  const video = control.closest('section')?.querySelector('video')
  const change = isOpen ? document.exitPictureInPicture() : video?.requestPictureInPicture()
  change?.catch(() => {})
}

interface StageProps {
  readonly home: HomeScreenState
}

const StreamStage = observer(({ home }: StageProps) => {
  const l = useL()
  const { share } = home
  const stream = share.streamById(share.watching)
  const { isAlone } = stage
  const Below = (friendsView.applies(home) ? friendsView : chatView).View
  return (
    <div className={style.stage}>
      {stream && (
        <StreamFrame
          stream={stream}
          share={share}
          data-key="stream-stage"
          className={isAlone ? undefined : style.aboveChat}
          isAlone={isAlone}
          onFull={(isFull) => {
            stage.isFull = isFull
          }}
        >
          {document.pictureInPictureEnabled && (
            <IconAction
              data-key="stream-small-window"
              label={l.streamPictureInPicture}
              onClick={({ currentTarget }) => toggleSmallWindow(currentTarget)}
            >
              <SmallWindowIcon />
            </IconAction>
          )}
          {!layout.isNarrow && (
            <IconAction
              data-key="stream-own-window"
              label={l.streamOwnWindow}
              onClick={() => openStreamWindow(share, stream.id)}
            >
              <OwnWindowIcon />
            </IconAction>
          )}
          <Button size="small" color="inherit" data-key="phone-stop-watching" onClick={() => share.stopWatching()}>
            {l.streamStopWatching}
          </Button>
        </StreamFrame>
      )}
      {!isAlone && (
        <div className={style.chat}>
          <Suspense>
            <Below home={home} />
          </Suspense>
        </div>
      )}
    </div>
  )
})

export const streamView: CentreView = {
  applies: ({ share }) => share.watching !== undefined,
  View: StreamStage,
  get showsChat() {
    return !stage.isAlone
  },
}
