/** Attaches files that are dragged onto the chat and dropped there. */
import FileIcon from '@mui/icons-material/AttachFileRounded'
import { type DragEvent, type ReactNode, useState } from 'react'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import style from './file_drop.module.css'

const holdsFiles = ({ dataTransfer }: { readonly dataTransfer: DataTransfer | null }) =>
  dataTransfer?.types.includes('Files') ?? false

/** Refuses files that are dropped outside of the chat. Otherwise the browser would open them in place of the application. */
export const refuseStrayFiles = (home: HomeScreenState) => {
  const refuse = (event: globalThis.DragEvent) => {
    if (event.defaultPrevented || !holdsFiles(event)) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  }
  home.listen(window, 'dragover', refuse)
  home.listen(window, 'drop', refuse)
}

interface FileDropProps {
  readonly home: HomeScreenState
  readonly className?: string
  /** Whether files can be attached to a message here. */
  readonly takesFiles: boolean
  readonly children: ReactNode
}

/** Draws the chat (`children`), and over it where to drop files while some are dragged. */
export const FileDrop = ({ home, className, takesFiles, children }: FileDropProps) => {
  const l = useL()
  const [isDragging, setDragging] = useState(false)
  const drop = (event: DragEvent) => {
    event.preventDefault()
    setDragging(false)
    home.composer.attach([...event.dataTransfer.files])
  }
  return (
    <main className={className} onDragEnter={(event) => takesFiles && holdsFiles(event) && setDragging(true)}>
      {children}
      {isDragging && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the same files can be chosen with a button
        <div
          data-key="file-drop"
          className={style.target}
          onDragOver={(event) => event.preventDefault()}
          onDragLeave={() => setDragging(false)}
          onDrop={drop}
        >
          <div className={style.hint}>
            <FileIcon sx={{ fontSize: '3rem' }} />
            {l.fileDropHint}
          </div>
        </div>
      )}
    </main>
  )
}
