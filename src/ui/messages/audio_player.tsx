/** The slider, the time and the speed of an audio file in a message. */
import Slider from '@mui/material/Slider'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { FileView } from '../../core_bridge/core'
import { formatByteSize } from '../../l10n/byte_size'
import { formatDuration, formatMinSec } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { VoiceSpeedButton } from '../voice_notes/play_button'
import { type Clip, minLengthForSpeedMs, VoicePlayback } from '../voice_notes/voice_playback'
import style from './file_card.module.css'

interface AudioProps {
  readonly file: FileView
  readonly clip: Clip
  readonly name: string
}

export const AudioProgress = observer(({ file, clip, name }: AudioProps) => {
  const l = useL()
  const [dragged, setDragged] = useState<number>()
  const { communityId, channelId, messageId, fileIndex } = clip
  useEffect(() => {
    VoicePlayback.fetchDuration({ communityId, channelId, messageId, fileIndex })
  }, [communityId, channelId, messageId, fileIndex])
  const current = VoicePlayback.current(clip)
  const error = VoicePlayback.errorOf(clip)
  const length = current?.durationMs || file.durationMs || VoicePlayback.lengthOf(clip) || 0
  const position = Math.min(length, dragged ?? current?.positionMs ?? 0)
  const sizeText = formatByteSize(l, file.size)
  const lengthText = formatDuration(length)
  const lengthAndSize = length === 0 ? sizeText : `${lengthText} · ${sizeText}`
  if (error !== undefined) {
    return (
      <div role="alert" data-key="file-audio-error" className={style.error}>
        {error}
      </div>
    )
  }
  return (
    <div className={style.player}>
      <Slider
        data-key="file-seek"
        size="small"
        aria-label={l.playerPosition(name)}
        max={Math.max(1, length)}
        value={position}
        disabled={length === 0}
        getAriaValueText={() => l.partOfWhole({ part: formatMinSec(position), whole: lengthText })}
        onChange={(_event, value) => setDragged(Number(value))}
        onChangeCommitted={(_event, value) => {
          setDragged(undefined)
          VoicePlayback.seek(clip, Number(value))
        }}
      />
      <span data-key="file-time" className={style.time}>
        {current && length > 0 ? `${formatMinSec(position)} / ${lengthText}` : lengthAndSize}
      </span>
      {current && length >= minLengthForSpeedMs && <VoiceSpeedButton data-key="file-speed" />}
    </div>
  )
})
