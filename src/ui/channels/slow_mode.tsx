/** Slow mode: limits how often each member may write in a channel. */
import SlowIcon from '@mui/icons-material/TimerOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { durationText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { showDialog } from '../../toolkit/launchers'
import { ActionList } from '../../toolkit/menu'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import type { ChannelContext } from './channel_context'

/**
 * Zero is both the menu's first choice and the value sent to the core, so code that handles a
 * choice must not treat a falsy number as no choice.
 */
const off = 0
/**
 * In seconds, from 5 up to 21600, which is six hours. Each value must be unique, because it also
 * forms the item's key. A channel whose current value isn't listed gets no checked item.
 */
const choices = [off, 5, 10, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21600]

interface SlowModeChoiceProps {
  readonly channel: core.ChannelView
  readonly choose: (seconds: number) => void
}

const SlowModeChoice = ({ channel, choose }: SlowModeChoiceProps) => {
  const l = useL()
  return (
    <AppDialog title={l.slowModeChannelTitle(channel.name)} width={420}>
      <p className={dialog.text}>{l.slowModeExplain}</p>
      <ActionList
        autoFocusItem
        disablePadding
        actions={choices.map((seconds) => ({
          key: `slow-${seconds}`,
          label: seconds === off ? l.slowModeOff : l.slowModeChoice(durationText(seconds, l)),
          checked: seconds === channel.slowModeSeconds,
          // Hands the number to `choose`, which is the dialog's `close`, so picking an item also
          // ends the dialog.
          run: () => choose(seconds),
        }))}
        choose={(action) => action.run()}
      />
    </AppDialog>
  )
}

const change = async ({ home, community: { communityId }, channel }: ChannelContext) => {
  const { channelId } = channel
  const slowModeSeconds = await showDialog<number>((close) => <SlowModeChoice channel={channel} choose={close} />)
  // Undefined means that nothing was chosen, whereas 0 is a real choice: with 30 set, choosing 0
  // goes on and turns slow mode off, and choosing 30 again sends nothing.
  if (slowModeSeconds === undefined || slowModeSeconds === channel.slowModeSeconds) return
  await home.change(
    () => core.setSlowMode({ communityId, channelId, slowModeSeconds }),
    tr.slowModeChangeFailed,
    slowModeSeconds === off ? tr.slowModeNowOff : tr.slowModeNowEvery(durationText(slowModeSeconds)),
  )
}

/**
 * Gives false instead of an action in conversations and for people who can't manage the channel.
 */
export const slowModeAction = (context: ChannelContext): Action | false =>
  context.community.kind === 'community' &&
  context.channel.canManage && {
    key: 'slow',
    label: tr.slowModeTitle,
    icon: <SlowIcon />,
    run: () => change(context),
  }
