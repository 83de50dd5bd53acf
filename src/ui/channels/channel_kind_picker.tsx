/** The choice of a channel's kind: chat, forum or announcements. */
import AnnouncementIcon from '@mui/icons-material/CampaignOutlined'
import ForumIcon from '@mui/icons-material/ForumOutlined'
import TextIcon from '@mui/icons-material/TagRounded'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import type { ChannelKind } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import style from './channel_kind_picker.module.css'

/**
 * Draws one radio button for each kind of channel, with an icon, a title and an explanation. It
 * keeps no choice of its own: the caller passes the chosen kind in, and must pass the new one back
 * after being told of a change, or the old one stays checked.
 */
interface ChannelKindPickerProps {
  readonly value: ChannelKind
  readonly onChanged: (kind: ChannelKind) => void
}

export const ChannelKindPicker = ({ value, onChanged }: ChannelKindPickerProps) => {
  const l = useL()
  // The const assertion keeps each kind as its literal type. Without it they would widen to
  // string, and onChanged wouldn't accept them. The order here is the order on screen.
  const kinds = [
    { kind: 'text', icon: <TextIcon />, title: l.channelKindText, explanation: l.channelKindTextExplain },
    { kind: 'forum', icon: <ForumIcon />, title: l.channelKindForum, explanation: l.channelKindForumExplain },
    {
      kind: 'announcement',
      icon: <AnnouncementIcon />,
      title: l.channelKindAnnouncement,
      explanation: l.channelKindAnnouncementExplain,
    },
  ] as const
  return (
    <RadioGroup aria-label={l.channelKindTitle}>
      {kinds.map(({ kind, icon, title, explanation }) => (
        <FormControlLabel
          key={kind}
          data-key={`channel-kind-${kind}`}
          className={style.kind}
          control={<Radio checked={kind === value} onChange={() => onChanged(kind)} />}
          label={
            <span className={style.label}>
              {icon}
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
