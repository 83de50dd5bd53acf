/** Notices above the messages of the open channel. Each component decides itself whether it is shown. */
import AnnouncementIcon from '@mui/icons-material/CampaignRounded'
import AwayIcon from '@mui/icons-material/CloudOffRounded'
import PendingIcon from '@mui/icons-material/HourglassTopRounded'
import OpenIcon from '@mui/icons-material/InfoOutlined'
import LeftIcon from '@mui/icons-material/LogoutRounded'
import WaitingIcon from '@mui/icons-material/ScheduleRounded'
import { observer } from 'mobx-react-lite'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { CallingBar } from '../calls/calling_bar'
import { OngoingCallBar } from '../calls/ongoing_call_bar'
import type { ChannelContext } from '../channels/channel_context'
import { TablesNotice } from '../games/table_list'
import { Banner, type BannerProps } from '../parts/banner'
import { serverName } from '../parts/server_name'
import { DeclinedNotice, hasAccount } from '../people/declined_notice'

export const ChannelNotices = (context: ChannelContext) => (
  <>
    <AwayNotice {...context} />
    <CallingBar {...context} />
    <OngoingCallBar {...context} />
    <TablesNotice {...context} />
    <OpenNotice {...context} />
    <WaitingNotice {...context} />
    <LeftNotice {...context} />
    <DeclinedNotice {...context} />
    <KeysNotice {...context} />
    <AnnouncementNotice {...context} />
  </>
)

/** Why no news of this community arrives at the moment. */
const AwayNotice = observer(({ home }: ChannelContext) => {
  const { notice } = home.sync
  return notice === undefined ? null : <Banner icon={<AwayIcon />} color="var(--warning)" text={notice} />
})

interface LastingNoticeProps extends ChannelContext, Pick<BannerProps, 'icon' | 'color' | 'text'> {
  /** Tells a channel's lasting notices apart when one is closed. */
  readonly name: string
}

/** A notice that stays true. The person can close it for good. */
const LastingNotice = observer(({ home, channel, community, name, ...banner }: LastingNoticeProps) => {
  const { closedNotices } = home.panels
  const id = `${name}:${community.communityId}/${channel.channelId}`
  const close = () => {
    closedNotices.add(id)
    home.composer.focus()
  }
  return closedNotices.has(id) ? null : <Banner {...banner} onClose={close} />
})

const OpenNotice = (context: ChannelContext) => {
  const l = useL()
  if (context.channel.encrypted) return null
  const text = l.channelOpenNotice(serverName(context.community.serverAddress))
  return <LastingNotice {...context} name="open" icon={<OpenIcon />} color="var(--warning)" text={text} />
}

const waitingText = (l: L, { pendingNames, memberCount }: ChannelContext['community']) => {
  const [name, ...others] = pendingNames
  if (name === undefined) return undefined
  if (others.length > 0) return l.conversationWaitingForPeople(pendingNames.join(', '))
  // messages wait only in a conversation of two: the other members of a group get them at once
  return memberCount > 1 ? l.groupWaitingForPerson(name) : l.conversationWaitingForPerson(name)
}

/** Some of the invited people haven't accepted the conversation yet. */
const WaitingNotice = ({ community }: ChannelContext) => {
  const text = waitingText(useL(), community)
  return text === undefined ? null : <Banner icon={<WaitingIcon />} color="var(--warning)" text={text} />
}

/** The other person has left a conversation of two, or all others have left a group. */
const LeftNotice = ({ community }: ChannelContext) => {
  const l = useL()
  const { kind, name, memberCount, pendingNames, declined } = community
  if (kind === 'community' || memberCount > 1 || pendingNames.length > 0) return null
  // `DeclinedNotice` is shown instead
  if (declined.some(hasAccount)) return null
  const isAccountDeleted = declined.length > 0
  const directText = isAccountDeleted ? l.conversationAccountGone(name) : l.conversationLeft(name)
  return <Banner icon={<LeftIcon />} color="var(--warning)" text={kind === 'direct' ? directText : l.groupLeftByAll} />
}

const KeysNotice = ({ channel: { encrypted, hasKeys } }: ChannelContext) => {
  const l = useL()
  if (!encrypted || hasKeys) return null
  return <Banner icon={<PendingIcon />} color="var(--accent)" text={l.chatJoiningEncryption} />
}

const AnnouncementNotice = (context: ChannelContext) => {
  const l = useL()
  const { kind, isVoice, canManage, canSend } = context.channel
  if (kind !== 'announcement' || isVoice) return null
  const canPost = canManage || canSend
  const text = canPost ? l.announcementSomeRolesOnly : l.announcementOnlyManagers
  return (
    <LastingNotice {...context} name="announcement" icon={<AnnouncementIcon />} color="var(--accent)" text={text} />
  )
}
