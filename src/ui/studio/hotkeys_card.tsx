/** Lists the hotkeys of the studio, which also work while another program is in front. */
import RemoveIcon from '@mui/icons-material/CloseRounded'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { IconAction } from '../parts/icon_action'
import { keyLabel } from '../voice/key_label'
import style from './hotkeys_card.module.css'
import { StudioCard } from './studio_card'
import type { StudioState } from './studio_state'

const hotkeyLabel = (l: L, action: string, setups: readonly core.SetupView[]) => {
  const names: Readonly<Record<string, string>> = {
    live: l.hotkeyGoLive,
    next: l.hotkeyNextSetup,
    camera: l.hotkeyWebcam,
    mic: l.muteKeysToggleMute,
  }
  // "setup2" applies the second setup, and is listed under its name
  const number = Number(/^setup(\d+)$/.exec(action)?.[1] ?? 1)
  // A fixed name comes first, then the name of the setup with that number, counted from 1. For
  // "setup2" that is `setups[1]`; if there is just one setup, or the second has an empty name, the
  // result is `l.hotkeySetup(2)`. The empty name is why `||` stands there and not `??`.
  return names[action] ?? (setups[number - 1]?.name || l.hotkeySetup(number))
}

/**
 * Where the desktop manages the shortcuts, a single button replaces the rows, since the keys are
 * then chosen there. Before the studio has loaded, the list is empty.
 */
export const HotkeysCard = observer(({ state }: { readonly state: StudioState }) => {
  const l = useL()
  const { hotkeys = [], usesDesktopShortcuts } = state.studio ?? {}
  return (
    <StudioCard title={l.hotkeysTitle}>
      <p className={dialog.note}>{state.hotkeys.onlyInFront ? l.pttNoGlobalShortcuts : l.hotkeysExplain}</p>
      {usesDesktopShortcuts ? (
        <Button variant="outlined" onClick={() => state.run(() => core.studioDesktopShortcuts())}>
          {l.hotkeyChooseInDesktop}
        </Button>
      ) : (
        <div>
          {hotkeys.map((hotkey) => (
            <HotkeyRow key={hotkey.action} state={state} hotkey={hotkey} />
          ))}
        </div>
      )}
    </StudioCard>
  )
})

interface RowProps {
  readonly state: StudioState
  readonly hotkey: core.HotkeyView
}

/**
 * A click calls `capture`, which sets `capturing` to this row's action and clears it when the core
 * has answered or failed. The rows share one `capturing`, so the buttons of the others are busy
 * too, and `capture` ignores a second call until then.
 */
const HotkeyRow = observer(({ state, hotkey: { action, key, label } }: RowProps) => {
  const l = useL()
  const { hotkeys } = state
  const name = hotkeyLabel(l, action, state.studio?.setups ?? [])
  const isSet = key !== ''
  // Waiting for a key comes first, so a row that already has a key still asks for the new one. The
  // text is repeated in the `aria-label`, because that label replaces the button's content for
  // screen readers.
  const text = hotkeys.capturing === action ? l.hotkeyPressKey : isSet ? keyLabel(l, label) : l.hotkeySet
  return (
    <div className={style.row}>
      <span className={style.name}>{name}</span>
      <BusyButton
        size="small"
        data-key={`studio-hotkey-${action}`}
        aria-label={`${name}: ${text}`}
        busy={hotkeys.capturing !== undefined}
        onClick={() => hotkeys.capture(action)}
      >
        {text}
      </BusyButton>
      {isSet && (
        <IconAction label={l.hotkeyRemove(name)} onClick={() => hotkeys.clear(action)}>
          <RemoveIcon />
        </IconAction>
      )}
    </div>
  )
})
