/** The first screen if this device has no account: creates one, or adds the device to an existing one. */
import ScannerIcon from '@mui/icons-material/QrCodeScannerRounded'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { observer } from 'mobx-react-lite'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { layout } from '../../toolkit/layout'
import { useViewState } from '../../toolkit/view_state'
import { BusyButton } from '../parts/busy_button'
import { ChoiceChip } from '../parts/choice_chip'
import { LimitedField } from '../parts/limited_field'
import { serverName } from '../parts/server_name'
import { HomeServerField, RecoveryWordsField } from './account_fields'
import { FirstScreen } from './first_screen'
import style from './first_screen.module.css'
import { type OnboardingActions, OnboardingState } from './onboarding_state'

/**
 * Limit of the display name's `LimitedField`. `OnboardingState.submit` checks only that the
 * trimmed name isn't empty, so on this screen the length is left to the field.
 */
const longestName = 40

/**
 * The actions return nothing, so the screen learns of their progress and failure only through
 * `busy` and `error`, which its owner has to keep up to date.
 */
interface OnboardingProps extends OnboardingActions {
  /**
   * Locks the submit, scan and switch buttons. While the person waits with a code, a cancel button
   * takes the place of the switch.
   */
  readonly busy: boolean
  /**
   * Shown as an alert above the submit button. Undefined hides it, but an empty text would still
   * draw an empty alert. Errors of single fields don't come this way: `OnboardingState` holds
   * them.
   */
  readonly error: string | undefined
  /** The account of this device was just deleted. */
  readonly accountDeleted: boolean
}

/**
 * Label of the submit button during an action. It reads the mode at the time of drawing, not of
 * submitting; `haveAccount` can't change in between, because the only button that switches it is
 * locked or replaced while busy.
 */
const busyText = (l: L, { haveAccount, withCode }: OnboardingState) => {
  // Has to come first: `withCode` keeps its value when the person goes back to a new account, so
  // with `haveAccount` false and `withCode` true the label would otherwise speak of an approval.
  if (!haveAccount) return l.onboardCreating
  return withCode ? l.onboardWaitingForApproval : l.onboardAddingDevice
}

interface ExistingAccountProps {
  /**
   * The same object that the parent submits. Words and code live there and not in this component,
   * so they survive a change between the two ways or between the modes.
   */
  readonly state: OnboardingState
  readonly busy: boolean
}

/** Adds this device to an existing account, with a code from another device or with the recovery words. */
const ExistingAccount = observer(({ state, busy }: ExistingAccountProps) => {
  const l = useL()
  // Decides which toggle is pressed and which fields are drawn. `submit` branches on the same
  // value, so the entry that is sent is the one on display, even if the other one is filled too.
  const { withCode } = state
  return (
    <>
      <ToggleButtonGroup
        exclusive
        fullWidth
        orientation={layout.isCompact ? 'vertical' : 'horizontal'}
        aria-label={l.onboardUseAccountTitle}
        value={withCode}
        onChange={(_event, chosen: boolean | null) => {
          // An exclusive group reports null if the pressed button is clicked again; ignoring it
          // keeps one of the two ways chosen. The comparison has to be with null, since `false` is
          // a real choice: the recovery words.
          if (chosen !== null) state.withCode = chosen
        }}
      >
        <ToggleButton value={true} data-key="with-code">
          {l.onboardWithCode}
        </ToggleButton>
        <ToggleButton value={false} data-key="with-words">
          {l.onboardWithWords}
        </ToggleButton>
      </ToggleButtonGroup>
      {withCode ? (
        <>
          <p className={style.body}>{l.onboardCodeWhere}</p>
          <BusyButton
            data-key="scan-link"
            variant="outlined"
            startIcon={<ScannerIcon />}
            busy={busy}
            onClick={() => state.scan()}
          >
            {l.onboardScanQrCode}
          </BusyButton>
          <TextField
            data-key="link-code"
            label={l.onboardCodeLabel}
            placeholder="R3VD-8NWC-J6LZ"
            {...bindText(state, 'code')}
            slotProps={{
              htmlInput: { autoCapitalize: 'characters', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
            }}
          />
        </>
      ) : (
        <>
          <p className={style.body}>{l.onboardWordsExplain}</p>
          <RecoveryWordsField state={state} minRows={3} />
          <p className={style.note}>{l.recoveryNoHistory}</p>
        </>
      )}
    </>
  )
})

/**
 * `actions` collects the remaining props: the default server and the four callbacks. Entries go
 * through the state, which checks them before it calls `create`, `restore` or `link`; only
 * `cancelLink` is called from here directly, as it needs no entry.
 */
export const Onboarding = observer(({ busy, error, accountDeleted, ...actions }: OnboardingProps) => {
  // The state keeps the `actions` object it is constructed with and copies `server` into its
  // editable `home`. From then on `home` is what counts, and it may be replaced by a suggestion,
  // an invite link, a scanned code or typing.
  const state = useViewState(() => new OnboardingState(actions))
  const l = useL()
  // False at first, so the screen starts with a new account. The list of timed nodes belongs to
  // that mode only, and it needs at least two nodes, since one leaves nothing to choose.
  const { haveAccount } = state
  // The submit button has no click handler of its own: it and the Enter key both arrive at
  // `onSubmit`. The section with the home node can be opened by the person, by `switchMode` or by
  // a failed address check, so `onToggle` has to write the browser's state back to `nodeShown`;
  // otherwise the two would drift apart.
  return (
    <FirstScreen title={haveAccount ? l.onboardUseAccountTitle : l.onboardCreateTitle} onSubmit={() => state.submit()}>
      {accountDeleted && (
        <p role="status" className={style.news}>
          {l.accountDeletedNotice}
        </p>
      )}
      {haveAccount ? (
        <ExistingAccount state={state} busy={busy} />
      ) : (
        <>
          <p className={style.body}>{l.onboardAccountIsKey}</p>
          <LimitedField
            data-key="display-name"
            label={l.displayNameLabel}
            {...bindText(state, 'name')}
            error={state.nameError !== undefined}
            helperText={state.nameError ?? l.onboardPickName}
            autoFocus
            longest={longestName}
          />
          <TextField
            data-key="onboarding-invite"
            label={l.inviteLinkJoin}
            {...bindText(state, 'invite')}
            error={state.inviteError !== undefined}
            helperText={state.inviteError}
            slotProps={{ htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false } }}
          />
        </>
      )}
      <details
        className={style.node}
        open={state.nodeShown}
        onToggle={({ currentTarget }) => state.showNode(currentTarget.open)}
      >
        <summary>{l.labelValue({ label: l.onboardHomeNode, value: serverName(state.home) })}</summary>
        <div className={style.nodeFields}>
          <HomeServerField state={state} hint={l.onboardNodeAddressHint} onBlur={() => state.checkServer()} />
          {!haveAccount && state.nodes.length > 1 && (
            <>
              <p className={style.note}>{state.isSuggested ? l.onboardNodeFastest : l.onboardNodesTimed}</p>
              <div className={style.chips}>
                {state.nodes.map(({ address, latencyMs }) => (
                  <ChoiceChip
                    key={address}
                    label={l.onboardNodeLatency({
                      nodeName: new URL(address).host,
                      milliseconds: latencyMs,
                    })}
                    chosen={address === state.home}
                    choose={() => state.chooseNode(address)}
                  />
                ))}
              </div>
            </>
          )}
        </div>
      </details>
      {error !== undefined && (
        <p role="alert" className={style.error}>
          {error}
        </p>
      )}
      <BusyButton type="submit" data-key="onboarding-go" variant="contained" size="large" busy={busy}>
        {busy ? busyText(l, state) : haveAccount ? l.onboardAddDevice : l.onboardCreateAccount}
      </BusyButton>
      {busy && haveAccount && state.withCode ? (
        <Button data-key="link-cancel" onClick={() => actions.cancelLink()}>
          {l.actionCancel}
        </Button>
      ) : (
        <BusyButton data-key="onboarding-switch" busy={busy} onClick={() => state.switchMode()}>
          {haveAccount ? l.onboardCreateInstead : l.onboardHaveAccount}
        </BusyButton>
      )}
    </FirstScreen>
  )
})
