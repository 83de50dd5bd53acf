/** All attachments of the message being written. The list scrolls, so that the field below it always stays visible. */
import { observer } from 'mobx-react-lite'
import { AttachmentPreview } from './attachment_preview'
import type { Attachments } from './attachments'
import style from './attachments.module.css'
import { FileAttachments } from './file_attachments'

interface AttachedPartsProps {
  readonly attachments: Attachments
  /** Calls `remove`, then moves the focus to the text field. */
  readonly removeAndFocus: (remove: () => void) => void
}

export const AttachedParts = observer(({ attachments, removeAndFocus }: AttachedPartsProps) => {
  const { picture, gif, files, morePictures = [] } = attachments.attached
  return (
    <div className={style.scroller}>
      <div className={style.parts}>
        {(picture || gif) && (
          <AttachmentPreview
            picture={picture?.bytes}
            gif={gif}
            onRemove={() => removeAndFocus(() => attachments.removePicture())}
          />
        )}
        {morePictures.map((picture, index) => (
          <AttachmentPreview
            // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be there twice
            key={index}
            picture={picture.bytes}
            onRemove={() => removeAndFocus(() => attachments.removePicture(picture))}
          />
        ))}
        {files.length > 0 && (
          <FileAttachments files={files} onRemove={(file) => removeAndFocus(() => attachments.removeFile(file))} />
        )}
      </div>
    </div>
  )
})
