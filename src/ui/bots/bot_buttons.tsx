/** The buttons below a bot's message. */

import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { attempt, useAttempt } from '../../toolkit/attempt'
import type { MessageIds } from '../messages/message_ids'
import { BusyButton } from '../parts/busy_button'
import style from './bot_buttons.module.css'

interface BotButtonsProps extends MessageIds {
  readonly buttons: readonly core.ButtonView[]
}

/** How long the buttons stay disabled after a press, so that the result is visible before the next one. */
const pauseMs = 600

export const BotButtons = ({ communityId, channelId, messageId, buttons }: BotButtonsProps) => {
  const l = useL()
  const { busy, run } = useAttempt()
  const press = (buttonId: string) =>
    run(async () => {
      // `attempt` here too, so that the pause also follows a failure
      await attempt(() => core.pressButton({ communityId, channelId, messageId, buttonId }))
      await new Promise((resolve) => setTimeout(resolve, pauseMs))
    })
  return (
    <div className={style.buttons}>
      {buttons.map(({ id, label }) => (
        <BusyButton
          key={id}
          data-key={`bot-button-${messageId}-${id}`}
          variant="outlined"
          size="small"
          aria-label={l.botButtonNamed(label)}
          busy={busy}
          onClick={() => press(id)}
        >
          {label}
        </BusyButton>
      ))}
    </div>
  )
}
