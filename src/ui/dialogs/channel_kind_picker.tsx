/** What a channel that isn't for voice is for: chat, posts with answers, or announcements. */
import AnnouncementIcon from '@mui/icons-material/CampaignOutlined'
import ForumIcon from '@mui/icons-material/ForumOutlined'
import TextIcon from '@mui/icons-material/TagRounded'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { useL } from '../../l10n/use_l'
import style from './channel_kind_picker.module.css'

export type ChannelKind = 'text' | 'forum' | 'announcement'

export const channelKindIcon = (kind: string) =>
  kind === 'forum' ? <ForumIcon /> : kind === 'announcement' ? <AnnouncementIcon /> : <TextIcon />

interface ChannelKindPickerProps {
  readonly value: ChannelKind
  readonly onChanged: (kind: ChannelKind) => void
}

export const ChannelKindPicker = ({ value, onChanged }: ChannelKindPickerProps) => {
  const l = useL()
  const kinds = [
    { kind: 'text', title: l.channelKindText, explanation: l.channelKindTextExplain },
    { kind: 'forum', title: l.channelKindForum, explanation: l.channelKindForumExplain },
    { kind: 'announcement', title: l.channelKindAnnouncement, explanation: l.channelKindAnnouncementExplain },
  ] as const
  return (
    <RadioGroup aria-label={l.channelKindTitle}>
      {kinds.map(({ kind, title, explanation }) => (
        <FormControlLabel
          key={kind}
          data-key={`channel-kind-${kind}`}
          className={style.kind}
          control={<Radio checked={kind === value} onChange={() => onChanged(kind)} />}
          label={
            <span className={style.label}>
              {channelKindIcon(kind)}
              <span>
                {title}
                <span className={style.explanation}>{explanation}</span>
              </span>
            </span>
          }
        />
      ))}
    </RadioGroup>
  )
}
