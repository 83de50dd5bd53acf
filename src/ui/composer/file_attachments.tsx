/** The files that will be sent with the message, each with a button that removes it. Shown above the composer. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import * as core from '../../core_bridge/core'
import { formatByteSize } from '../../l10n/byte_size'
import { useL } from '../../l10n/use_l'
import { fileKindIcon } from '../messages/file_kind_icon'
import { IconAction } from '../parts/icon_action'
import style from './attachments.module.css'

interface FileAttachmentsProps {
  readonly files: readonly core.NewFileView[]
  /**
   * Gets the same object that is in `files`, because neither a name nor a position would identify
   * a file reliably: names can repeat, and positions shift after a removal.
   */
  readonly onRemove: (file: core.NewFileView) => void
}

interface AttachedFileProps {
  readonly file: core.NewFileView
  /**
   * Takes no argument, since `FileAttachments` has already bound it to this row's file.
   */
  readonly onRemove: () => void
}

const AttachedFile = ({ file, onRemove }: AttachedFileProps) => {
  const l = useL()
  const { name, bytes } = file
  const Icon = fileKindIcon(core.fileKind({ fileName: name }))
  const size = formatByteSize(l, bytes.length)
  // Screen readers get name and size as one sentence from the hidden span. The visible texts are
  // `aria-hidden`, or both would be read twice.
  return (
    <li data-key="attached-file" className={style.file}>
      <Icon sx={{ fontSize: '1.125rem' }} />
      <span className="visually-hidden">{l.fileAttached({ fileName: name, detail: size })}</span>
      <span aria-hidden className={style.texts}>
        <span className={style.name} data-tip={name}>
          {name}
        </span>
        <span className={style.size}>{size}</span>
      </span>
      <IconAction label={l.fileRemove(name)} onClick={onRemove}>
        <CloseIcon />
      </IconAction>
    </li>
  )
}

/**
 * A removal shifts the keys of the later rows. That works while `AttachedFile` holds no state of
 * its own and draws everything from its props.
 */
export const FileAttachments = ({ files, onRemove }: FileAttachmentsProps) => (
  <ul className={style.files}>
    {files.map((file, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name
      <AttachedFile key={index} file={file} onRemove={() => onRemove(file)} />
    ))}
  </ul>
)
