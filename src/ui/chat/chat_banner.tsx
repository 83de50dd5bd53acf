/** What there is to know about a channel, in tinted boxes over its messages. */
import AnnouncementIcon from '@mui/icons-material/CampaignRounded'
import PendingIcon from '@mui/icons-material/HourglassTopRounded'
import OpenIcon from '@mui/icons-material/InfoOutlined'
import WaitingIcon from '@mui/icons-material/ScheduleRounded'
import type { ReactNode } from 'react'
import { useL } from '../../l10n/use_l'
import type { ChannelContext } from '../channel/channel_context'
import { serverName } from '../parts/server_name'
import style from './chat_banner.module.css'

/**
 * What the caller decides for one box; the layout is the same for all.
 */
interface BannerProps {
  readonly icon: ReactNode
  /** Of the icon, and of the tint. */
  readonly color: string
  readonly text: string
}

/**
 * The colour is set on the paragraph, so the icon and the text inherit it unless the stylesheet
 * overrides that.
 */
const Banner = ({ icon, color, text }: BannerProps) => (
  <p className={style.banner} style={{ color }}>
    {icon}
    <span className={style.text}>{text}</span>
  </p>
)

/**
 * Each condition is checked on its own, so several boxes can stand together, in this order. At
 * most three do, since the first needs an unencrypted channel and the one about missing keys an
 * encrypted one. An unencrypted announcement channel with one pending person shows three.
 */
export const ChannelNotices = ({ community, channel }: ChannelContext) => {
  const l = useL()
  const { pendingNames, serverAddress } = community
  const { encrypted, hasKeys, kind, isVoice, canManage, canSend } = channel
  // The default only satisfies the type: the name is used when exactly one is pending, and with
  // two or more the whole list is joined instead.
  const [pendingName = ''] = pendingNames
  return (
    <>
      {!encrypted && (
        <Banner icon={<OpenIcon />} color="var(--warning)" text={l.channelOpenNotice(serverName(serverAddress))} />
      )}
      {pendingNames.length > 0 && (
        <Banner
          icon={<WaitingIcon />}
          color="var(--warning)"
          text={
            pendingNames.length === 1
              ? l.conversationWaitingForPerson(pendingName)
              : l.conversationWaitingForPeople(pendingNames.join(', '))
          }
        />
      )}
      {encrypted && !hasKeys && <Banner icon={<PendingIcon />} color="var(--accent)" text={l.chatJoiningEncryption} />}
      {kind === 'announcement' && !isVoice && (
        <Banner
          icon={<AnnouncementIcon />}
          color="var(--accent)"
          text={canManage || canSend ? l.announcementSomeRolesOnly : l.announcementOnlyManagers}
        />
      )}
    </>
  )
}
