/** Shows a picture in the whole window, where it can be enlarged. A click anywhere closes it. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import Dialog from '@mui/material/Dialog'
import { useL } from '../../l10n/use_l'
import { launch } from '../../toolkit/launchers'
import { motionOf } from '../../toolkit/motion'
import { ZoomSurface } from '../../toolkit/zoom_surface'
import { IconAction } from '../parts/icon_action'
import { SizedPicture } from '../parts/sized_picture'
import style from './picture_viewer.module.css'

interface PictureViewerProps {
  readonly bytes: Uint8Array
  readonly open: boolean
  /**
   * A press on the picture's surface, the button and the dialog's own `onClose` (such as the
   * Escape key) all end here.
   */
  readonly close: () => void
  /**
   * Called by `onExited`, when the closing transition is over. Removing the dialog as soon as
   * `open` turns false would cut that transition off.
   */
  readonly remove: () => void
}

const PictureViewer = ({ bytes, open, close, remove }: PictureViewerProps) => {
  const l = useL()
  return (
    <Dialog
      fullScreen
      open={open}
      onClose={close}
      transitionDuration={motionOf('dialog')}
      slotProps={{
        transition: { onExited: remove },
        paper: { className: style.viewer, 'aria-label': l.imageLabel },
        backdrop: { className: style.backdrop },
      }}
    >
      <ZoomSurface onPress={close}>
        <SizedPicture bytes={bytes} fit="scale-down" label={l.imageLabel} />
      </ZoomSurface>
      <IconAction size="medium" data-key="picture-close" className={style.close} label={l.actionClose} onClick={close}>
        <CloseIcon />
      </IconAction>
    </Dialog>
  )
}

/**
 * The dialog gets `open` and both callbacks from `launch`, and keeps no state of its own. The
 * result type is `void` because closing the picture answers nothing.
 */
export const showPicture = (bytes: Uint8Array) =>
  launch<void>((close, open, remove) => <PictureViewer bytes={bytes} open={open} close={close} remove={remove} />, {
    coversWindow: true,
  })
