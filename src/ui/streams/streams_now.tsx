/** Buttons for the streams that others share in the call. Used where the list of people, with its badges, isn't visible. */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import type { HomeScreenState } from '../home/home_screen_state'
import { LiveMark } from './live_mark'
import { watchStream } from './screen_share'
import style from './streams_now.module.css'

export const StreamsNow = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { share } = home
  // The call view shows the streams itself. On a phone that lies on its side, there is only room for the button that opens it.
  const isInCallView = share.callViewShown || (layout.isOnSide && (share.camera?.on || share.cameraStreams.length > 0))
  const streams = isInCallView ? [] : share.watchableStreams.filter(({ id }) => id !== share.watching)
  if (streams.length === 0) return null
  return (
    <div className={style.streams}>
      {streams.map(({ id, name }) => (
        <button
          key={id}
          type="button"
          data-key={`stream-now-${id}`}
          className={style.stream}
          onClick={() => watchStream(home, id)}
        >
          <LiveMark />
          <span className={style.name}>{l.streamOf(name)}</span>
        </button>
      ))}
    </div>
  )
})
