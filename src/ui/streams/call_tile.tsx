/** One camera or shared screen in the call view. */
import SpeakingIcon from '@mui/icons-material/GraphicEqRounded'
import MutedIcon from '@mui/icons-material/MicOffRounded'
import PinIcon from '@mui/icons-material/PushPinOutlined'
import PinnedIcon from '@mui/icons-material/PushPinRounded'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { VoicePersonView } from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { createTexture, releaseTexture } from '../../platform/textures'
import style from './call_tile.module.css'
import type { Tile } from './call_view'
import { LiveMark } from './live_mark'
import { MovingPicture } from './moving_picture'
import type { ScreenShare } from './screen_share'
import { useStreamTexture } from './use_stream_texture'

interface CallTileProps {
  readonly tile: Tile
  readonly share: ScreenShare
  readonly person: VoicePersonView | undefined
  readonly enlarged: boolean
  readonly pinned: boolean
  /** Shows the whole picture. Otherwise the picture fills the tile, and may be cut off. */
  readonly whole: boolean
  readonly onTap: () => void
  readonly onPin: (() => void) | undefined
}

export const CallTile = observer(({ tile, share, person, enlarged, pinned, whole, onTap, onPin }: CallTileProps) => {
  const l = useL()
  const { id, stream, isScreen } = tile
  const name = stream?.name ?? l.callYou
  const speaks = person?.speaking === true && !isScreen
  const label = stream ? (isScreen ? l.streamOf(name) : l.callCameraOf(name)) : l.callOwnCameraMirrored
  return (
    <div data-key={`call-tile-${id}`} className={`${style.tile} ${speaks ? style.speaking : ''}`}>
      <button
        type="button"
        aria-pressed={isScreen ? undefined : enlarged}
        aria-label={[label, speaks && l.callTalking(name), pinned && l.callTilePinned].filter(Boolean).join(', ')}
        data-tip={isScreen || enlarged ? undefined : l.callShowLarge}
        className={style.picture}
        onClick={onTap}
      >
        {isScreen ? (
          <span className={style.screen}>
            <LiveMark />
            {label}
          </span>
        ) : stream ? (
          <CameraPicture id={stream.id} share={share} whole={whole} />
        ) : (
          <OwnCamera share={share} whole={whole} />
        )}
      </button>
      {!isScreen && (
        <span aria-hidden className={style.caption}>
          {speaks && <SpeakingIcon className={style.voice} />}
          {person?.muted && <MutedIcon />}
          <span className={style.name}>{name}</span>
        </span>
      )}
      {onPin && (
        <button
          type="button"
          data-key={`call-pin-${id}`}
          aria-label={pinned ? l.callUnpinTile : l.callPinTile}
          data-tip={pinned ? l.callUnpinTile : l.callPinTile}
          className={style.pin}
          onClick={onPin}
        >
          {pinned ? <PinnedIcon /> : <PinIcon />}
        </button>
      )}
    </div>
  )
})

interface PictureProps {
  readonly share: ScreenShare
  readonly whole: boolean
}

const CameraPicture = observer(({ id, share, whole }: PictureProps & { readonly id: number }) => {
  const l = useL()
  const stream = share.streamById(id)
  const texture = useStreamTexture(share, id)
  if (stream?.problem) return <span className={style.note}>{errorText(stream.problem)}</span>
  if (texture === undefined || !stream?.pictureCount)
    return <span className={style.note}>{l.callWaitingForPicture}</span>
  const fills = !whole && stream.width >= stream.height
  return <MovingPicture texture={texture} data-key={`camera-texture-${id}`} fills={fills} />
})

const OwnCamera = observer(({ share, whole }: PictureProps) => {
  const [texture, setTexture] = useState<number>()
  useEffect(() => {
    const own = createTexture('camera')
    setTexture(own)
    return () => releaseTexture(own)
  }, [])
  if (texture === undefined) return null
  const isMirrored = share.camera?.facing !== 'back'
  return <MovingPicture texture={texture} data-key="camera-self-texture" fills={!whole} mirrored={isMirrored} />
})
