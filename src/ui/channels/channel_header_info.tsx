/** Shows all details of a channel, and the actions for it. */
import ServerIcon from '@mui/icons-material/DnsOutlined'
import LockIcon from '@mui/icons-material/LockOutlined'
import TopicIcon from '@mui/icons-material/NotesRounded'
import OpenIcon from '@mui/icons-material/PublicRounded'
import SlowIcon from '@mui/icons-material/TimerOutlined'
import type { ReactNode } from 'react'
import { durationText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { showDialog, showSheet } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { ActionList } from '../../toolkit/menu'
import { serverName } from '../parts/server_name'
import { type ChannelContext, placeName } from './channel_context'
import { channelHeaderActions } from './channel_header_actions'
import style from './channel_header_info.module.css'
import { encryptionText, isSealed, slowModeText } from './channel_header_marks'

/**
 * Shows what there is to know about a channel as a list of facts, followed by the same actions as
 * the header's menu. The panel runs no action itself. Choosing one closes the panel with that
 * action as its result, and the function that opened the panel then runs it.
 */
interface FactProps {
  readonly icon: ReactNode
  readonly children: ReactNode
  /**
   * Smaller text under the fact. Without it no paragraph is drawn.
   */
  readonly detail?: string
}

const Fact = ({ icon, children, detail }: FactProps) => (
  <div className={style.fact}>
    {icon}
    <div>
      {children}
      {detail && <p className={style.detail}>{detail}</p>}
    </div>
  </div>
)

interface ChannelInfoProps {
  readonly context: ChannelContext
  /**
   * Receives the chosen action and ends the panel with it.
   */
  readonly choose: (action: Action) => void
}

const ChannelInfo = ({ context, choose }: ChannelInfoProps) => {
  const l = useL()
  const { community, channel } = context
  const { encrypted, topic, slowModeSeconds } = channel
  // Three cases, tested in this order: not encrypted, encrypted for members only, and encrypted
  // but readable by the server. The last is whatever the first two leave over.
  const ReadersIcon = !encrypted ? OpenIcon : isSealed(channel) ? LockIcon : ServerIcon
  return (
    <div data-key="channel-info-panel" className={style.info}>
      <h2 className={style.title}>{placeName(context)}</h2>
      <Fact icon={<ReadersIcon />} detail={encrypted ? undefined : serverName(community.serverAddress)}>
        {encryptionText(l, community, channel)}
      </Fact>
      {topic !== '' && community.kind === 'community' && (
        <Fact icon={<TopicIcon />}>
          <p className={style.detail}>{l.channelTopicLabel}</p>
          <p data-key="channel-topic-full" className={style.topic}>
            {topic}
          </p>
        </Fact>
      )}
      {slowModeSeconds > 0 && (
        <Fact icon={<SlowIcon />} detail={slowModeText(l, channel)}>
          {l.slowModeInterval(durationText(slowModeSeconds, l))}
        </Fact>
      )}
      <ActionList className={style.actions} actions={channelHeaderActions(context)} choose={choose} />
    </div>
  )
}

export const showChannelInfo = async (context: ChannelContext) => {
  const draw = (close: (action: Action) => void) => <ChannelInfo context={context} choose={close} />
  // Both ways of showing the panel give the chosen action, so the rest needn't know which one was
  // used. Narrow layouts get a sheet, others a floating dialog.
  const chosen = await (layout.isNarrow
    ? showSheet<Action>(draw, placeName(context))
    : showDialog<Action>(draw, { label: placeName(context), floating: true }))
  // Runs only after the wait for the panel is over, so that an action can open a dialog or menu of
  // its own. If the panel was closed without a choice, there is nothing to run.
  chosen?.run()
}
