/** The stream that the person is watching, in the centre above the chat or a table. */
import StopIcon from '@mui/icons-material/CloseRounded'
import OwnWindowIcon from '@mui/icons-material/OpenInNewRounded'
import SmallWindowIcon from '@mui/icons-material/PictureInPictureAltRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { StreamFrame } from './stream_frame'
import style from './stream_stage.module.css'
import { openStreamWindow } from './stream_window'

/** Opens or closes the picture-in-picture window. The browser may refuse. */
const toggleSmallWindow = (control: Element) => {
  // This holds for the whole page: if a video of it is already in the small window, the press
  // closes that one, whichever frame the button is in.
  const isOpen = document.pictureInPictureElement !== null
  // The search goes up to the `section` drawn by StreamFrame and down again, so the button must
  // lie inside the frame. If nothing is open and there is no video, `change` is undefined and
  // nothing happens.
  const video = control.closest('section')?.querySelector('video')
  const change = isOpen ? document.exitPictureInPicture() : video?.requestPictureInPicture()
  change?.catch(() => {})
}

interface StageProps {
  readonly home: HomeScreenState
  /** There is nothing below the stream. */
  readonly isAlone: boolean
}

export const StreamStage = observer(({ home, isAlone }: StageProps) => {
  const l = useL()
  const { share, panels } = home
  // The watched id may have no stream, for example after it has ended. Then the stage takes no
  // space.
  const stream = share.streamById(share.watching)
  if (!stream) return null
  // Without a panel in the centre the chain gives undefined, which the comparison turns into
  // false. In a narrow layout, true also makes the frame small, unless the stream is alone.
  const isAboveTable = panels.centre?.hidesThreadAndMembers === true
  return (
    <StreamFrame
      stream={stream}
      share={share}
      data-key="stream-stage"
      className={isAlone ? undefined : isAboveTable ? style.aboveTable : style.aboveChat}
      isAlone={isAlone}
      isSmall={isAboveTable && layout.isNarrow}
      onFull={(isFull) => {
        // StreamFrame calls this after a full-screen change and once more with false in its
        // cleanup, so the flag doesn't stay set when the stage goes away.
        share.isFullScreen = isFull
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
      {/* not a text, which would need a line of its own in many languages */}
      <IconAction data-key="phone-stop-watching" label={l.streamStopWatching} onClick={() => share.stopWatching()}>
        <StopIcon />
      </IconAction>
    </StreamFrame>
  )
})
