/** A file in a message: its name, kind and size, with buttons that save, open or play it. */
import SaveIcon from '@mui/icons-material/DownloadRounded'
import OpenIcon from '@mui/icons-material/OpenInNewRounded'
import CircularProgress from '@mui/material/CircularProgress'
import type { ReactNode } from 'react'
import * as core from '../../core_bridge/core'
import { formatByteSize } from '../../l10n/byte_size'
import { tr } from '../../l10n/locales'
import { formatDuration } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { isHarmlessToOpen, safeFileName } from '../../platform/file_name'
import { downloadsDirectory } from '../../platform/host'
import { useAttempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import { IconAction } from '../parts/icon_action'
import { PlayButton } from '../voice_notes/play_button'
import { AudioProgress } from './audio_player'
import style from './file_card.module.css'
import { fileKindIcon } from './file_kind_icon'
import type { MessageIds } from './message_ids'

/** Identifies a file among all messages. */
interface FileOfMessage extends MessageIds {
  readonly fileIndex: number
}

interface FileCardProps {
  readonly file: core.FileView
  /** Where the core finds the file. Undefined until it is sent. */
  readonly sent?: FileOfMessage
  /** The file is being sent. */
  readonly sending?: boolean
}

const save = async (file: FileOfMessage) => {
  const path = await core.saveFile({ ...file, directory: await downloadsDirectory() })
  showNotice(tr.fileSavedTo(path))
}

interface FileActionProps {
  readonly 'data-key': string
  readonly label: string
  readonly act: () => Promise<unknown>
  readonly children: ReactNode
}

/** While the action runs, the button shows that, and keeps the focus. */
const FileAction = ({ act, children, ...button }: FileActionProps) => {
  const { busy, run } = useAttempt()
  return (
    <IconAction {...button} aria-disabled={busy} onClick={() => run(act)}>
      {busy ? <CircularProgress size={20} /> : children}
    </IconAction>
  )
}

const FileActions = ({ file, canOpen }: { readonly file: FileOfMessage; readonly canOpen: boolean }) => {
  const l = useL()
  return (
    <>
      {canOpen && (
        <FileAction data-key="file-open" label={l.streamOpen} act={() => core.openFile(file)}>
          <OpenIcon />
        </FileAction>
      )}
      <FileAction data-key="file-save" label={l.fileSaveToDownloads} act={() => save(file)}>
        <SaveIcon />
      </FileAction>
    </>
  )
}

/** Replaces the icon of an audio file. */
const PlayFile = ({ clip, name }: { readonly clip: FileOfMessage; readonly name: string }) => {
  const l = useL()
  return <PlayButton data-key="file-play" clip={clip} playLabel={l.playerPlay(name)} pauseLabel={l.playerPause(name)} />
}

export const FileCard = ({ file, sent, sending }: FileCardProps) => {
  const l = useL()
  const { size, kind, durationMs } = file
  const name = safeFileName(file.name)
  const sizeText = formatByteSize(l, size)
  const Icon = fileKindIcon(kind)
  const clip = kind === 'audio' ? sent : undefined
  return (
    <div data-key="file" className={style.card}>
      {clip ? <PlayFile clip={clip} name={name} /> : <Icon className={style.icon} />}
      <div className={style.texts}>
        <div className="visually-hidden">{l.fileDescribed({ fileName: name, sizeText })}</div>
        <div aria-hidden className={style.name} data-tip={name}>
          {name}
        </div>
        {clip ? (
          <AudioProgress file={file} clip={clip} name={name} />
        ) : (
          <div aria-hidden className={style.size}>
            {durationMs === undefined ? sizeText : `${formatDuration(durationMs)} · ${sizeText}`}
          </div>
        )}
      </div>
      {sent && <FileActions file={sent} canOpen={isHarmlessToOpen(name)} />}
      {sending && <CircularProgress size={20} className={style.busy} />}
    </div>
  )
}
