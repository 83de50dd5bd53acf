/** Shows a watched stream in a second window, so that the centre of the main one is free. There is only one such window. */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { SecondWindow } from '../parts/second_window'
import type { ScreenShare } from './screen_share'
import { StreamFrame } from './stream_frame'
import style from './stream_window.module.css'
import { useStreamTexture } from './use_stream_texture'

/** The stream in the window. Another one can replace it while the window is open. */
class ShownStream {
  @observable accessor id: number

  constructor(id: number) {
    this.id = id
  }
}

let current: { readonly shown: ShownStream; readonly opened: SecondWindow } | undefined

const openWindow = (share: ScreenShare, id: number) => {
  const shown = new ShownStream(id)
  const opened = SecondWindow.open(<StreamWindowPage share={share} shown={shown} />, {
    width: 960,
    height: 600,
    onClosed: () => {
      current = undefined
    },
  })
  // signing out closes the window
  opened?.closeWith(share)
  return opened && { shown, opened }
}

/** If the browser doesn't allow a second window, the stream stays where it is. */
export const openStreamWindow = (share: ScreenShare, id: number) => {
  current ??= openWindow(share, id)
  if (!current) return
  current.shown.id = id
  current.opened.focus()
  if (share.watching === id) share.stopWatching()
}

interface PageProps {
  readonly share: ScreenShare
  readonly shown: ShownStream
}

const StreamWindowPage = observer(({ share, shown: { id } }: PageProps) => {
  const l = useL()
  const stream = share.streamById(id)
  const canWatch = stream?.canWatch === true
  const texture = useStreamTexture(share, id, canWatch)
  return (
    <main data-key="stream-window" className={style.window}>
      <title>{stream ? l.streamWindowTitle(l.streamOf(stream.name)) : 'Velwyn'}</title>
      {stream && canWatch && texture !== undefined ? (
        <StreamFrame stream={stream} share={share} data-key="stream-window-picture" className={style.stream} />
      ) : (
        <p className={style.gone}>{share.status ? l.errStreamEnded : l.streamJoinToWatch}</p>
      )}
    </main>
  )
})
