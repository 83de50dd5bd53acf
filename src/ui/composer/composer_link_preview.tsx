/** The link preview that will be sent with the message, with a button that removes it. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import type { LinkPreviewView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { LinkPreviewBox } from '../messages/link_preview_box'
import { IconAction } from '../parts/icon_action'
import { SizedPicture } from '../parts/sized_picture'

/**
 * The view keeps no state of its own: the box disappears only when its owner stops drawing it
 * after `onClose`.
 */
interface ComposerLinkPreviewProps {
  readonly preview: LinkPreviewView
  readonly onClose: () => void
}

export const ComposerLinkPreview = ({ preview, onClose }: ComposerLinkPreviewProps) => {
  const l = useL()
  // An empty `picture` makes the prop `false`, so no `SizedPicture` is created for zero bytes. The
  // page's texts are passed either way.
  return (
    <LinkPreviewBox
      page={preview}
      picture={preview.picture.length > 0 && <SizedPicture bytes={preview.picture} />}
      action={
        <IconAction data-key="link-preview-remove" label={l.linkPreviewRemove} onClick={onClose}>
          <CloseIcon />
        </IconAction>
      }
    />
  )
}
