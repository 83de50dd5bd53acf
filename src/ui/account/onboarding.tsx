/** The first screen without an account: make one, or bring one back with its recovery words. */
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { useViewState } from '../../toolkit/view_state'
import { serverName } from '../parts/server_name'
import { HomeServerField, RecoveryWordsField } from './account_fields'
import { FirstScreen } from './first_screen'
import style from './first_screen.module.css'
import { type OnboardingActions, OnboardingState } from './onboarding_state'

interface OnboardingProps extends OnboardingActions {
  readonly busy: boolean
  readonly error: string | undefined
}

export const Onboarding = observer(({ busy, error, ...actions }: OnboardingProps) => {
  const state = useViewState(() => new OnboardingState(actions))
  const l = useL()
  const { haveAccount } = state
  return (
    <FirstScreen title={haveAccount ? l.onboardUseAccountTitle : l.onboardCreateTitle} onSubmit={() => state.submit()}>
      <p className={style.body}>{haveAccount ? l.onboardWordsExplain : l.onboardAccountIsKey}</p>
      {haveAccount ? (
        <>
          <RecoveryWordsField state={state} minRows={3} />
          <p className={style.note}>{l.recoveryNoHistory}</p>
        </>
      ) : (
        <TextField
          data-key="display-name"
          label={l.displayNameLabel}
          {...bindText(state, 'name')}
          error={state.nameError !== undefined}
          helperText={state.nameError ?? l.onboardPickName}
          autoFocus
          slotProps={{ htmlInput: { maxLength: 40, autoComplete: 'off' } }}
        />
      )}
      <details
        className={style.node}
        open={state.nodeShown}
        onToggle={({ currentTarget }) => state.showNode(currentTarget.open)}
      >
        <summary>{l.labelValue({ label: l.onboardHomeNode, value: serverName(state.home) })}</summary>
        <div className={style.nodeFields}>
          <HomeServerField state={state} hint={l.onboardNodeAddressHint} onBlur={() => state.checkServer()} />
          {!haveAccount && state.nodes.length > 0 && (
            <>
              <p className={style.note}>{state.isSuggested ? l.onboardNodeFastest : l.onboardNodesTimed}</p>
              <div className={style.chips}>
                {state.nodes.map(({ address, latencyMs }) => (
                  <Chip
                    key={address}
                    label={l.onboardNodeLatency({
                      nodeName: address.replace(/^https?:\/\//, ''),
                      milliseconds: latencyMs ?? 0,
                    })}
                    color={address === state.home ? 'primary' : 'default'}
                    variant={address === state.home ? 'filled' : 'outlined'}
                    onClick={() => state.chooseNode(address)}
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
      <Button type="submit" data-key="onboarding-go" variant="contained" size="large" disabled={busy}>
        {haveAccount
          ? busy
            ? l.onboardAddingDevice
            : l.onboardAddDevice
          : busy
            ? l.onboardCreating
            : l.onboardCreateAccount}
      </Button>
      <Button data-key="onboarding-switch" disabled={busy} onClick={() => state.switchMode()}>
        {haveAccount ? l.onboardCreateInstead : l.onboardHaveAccount}
      </Button>
    </FirstScreen>
  )
})
