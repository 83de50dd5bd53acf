/** The settings for short sounds: which ones the person hears, and how loud. */
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import { observer } from 'mobx-react-lite'
import { type SoundKind, Sounds } from '../../background/sounds'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { SwitchRow } from '../parts/switch_row'
import { SettingsCard, SettingsHeading, SettingsView } from '../settings/settings_parts'
import { VolumeRow } from '../settings/slider_row'
import style from './sounds.module.css'

type Group = readonly (readonly [kind: SoundKind, title: string, note?: string])[]

const groupsOf = (l: L): readonly (readonly [heading: string, Group])[] => [
  [
    l.soundsSectionVoice,
    [
      ['join_other', l.soundCueSomeoneJoins],
      ['leave_other', l.soundCueSomeoneLeaves],
      ['join_self', l.soundCueYouJoin],
      ['leave_self', l.soundCueYouLeave],
      ['mute', l.soundCueMuteDeafen],
      ['connection', l.soundCueConnectionLost],
    ],
  ],
  [
    l.soundsSectionStreams,
    [
      ['stream', l.soundCueStreamStartStop],
      ['viewer', l.soundCueStreamWatched],
      ['ptt', l.soundCuePushToTalk],
      ['moved', l.soundCueVoiceMoved],
    ],
  ],
  [
    l.soundsSectionMessages,
    [
      ['message', l.soundCueDirectMessages],
      ['mention', l.soundCueMentions],
      ['friend', l.soundCueFriendRequests],
      // not a sound: whether the others are played during calls
      ['in_call', l.soundsDuringCalls, l.soundsDuringCallsExplain],
    ],
  ],
]

const SoundSettings = observer(() => {
  const l = useL()
  const { prefs } = Sounds
  return (
    <SettingsView>
      <SettingsCard>
        <SwitchRow
          data-key="sound-master"
          title={l.soundsAll}
          note={l.soundsAllExplain}
          checked={prefs.on}
          onChange={(on) => Sounds.change({ on })}
        />
        <VolumeRow
          data-key="sound-volume"
          label={l.soundsVolume}
          volume={prefs.volume}
          max={1}
          disabled={!prefs.on}
          onMove={(volume) => {
            prefs.volume = volume
          }}
          onChange={async (volume) => {
            await Sounds.change({ volume })
            Sounds.preview('message')
          }}
        />
      </SettingsCard>
      {groupsOf(l).map(([heading, group]) => (
        <div key={heading} className={style.group}>
          <SettingsHeading>{heading}</SettingsHeading>
          <SettingsCard>
            {group.map(([kind, title, note]) => (
              <div key={kind} className={style.cue}>
                {kind === 'in_call' ? (
                  <span className={style.noPreview} />
                ) : (
                  <IconAction
                    data-key={`sound-preview-${kind}`}
                    label={l.soundCuePlay(title)}
                    onClick={() => Sounds.preview(kind)}
                  >
                    <PlayIcon />
                  </IconAction>
                )}
                <SwitchRow
                  data-key={`sound-${kind}`}
                  title={title}
                  note={note}
                  checked={prefs.isOn(kind)}
                  disabled={!prefs.on}
                  onChange={(on) => Sounds.change({ kinds: { ...prefs.kinds, [kind]: on } })}
                />
              </div>
            ))}
          </SettingsCard>
        </div>
      ))}
    </SettingsView>
  )
})

export default SoundSettings
