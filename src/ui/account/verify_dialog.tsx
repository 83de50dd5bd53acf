/**
 * The dialog in which two people compare their safety code, by reading it or with a camera. If it is the same, each can mark
 * the other as verified.
 */
import ScannerIcon from '@mui/icons-material/QrCodeScannerRounded'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import { QrCode } from './qr_code'
import { VerificationLabel } from './verified_badge'
import style from './verify_dialog.module.css'
import { showWebLoginConfirm } from './web_login_confirm'
import { parseWebLoginLink } from './web_login_link'

class VerifyDialogState extends FormState {
  readonly info = new Fetched(() => core.verifyInfo({ userId: this.userId }))
  /** Whether the scanned code matches; undefined before the first scan. */
  @observable accessor match: boolean | undefined = undefined

  constructor(
    private readonly userId: string,
    private readonly close: (changed: boolean) => void,
  ) {
    super()
  }

  override start() {
    this.info.load()
  }

  async scan({ safetyCode }: core.VerifyView) {
    const { scanQr } = await import('./qr_scanner')
    // accepts any code, so that the person is told if it is a wrong one
    const scannedText = await scanQr(tr.verifyScanTheirCode, (text) => text)
    if (scannedText === undefined) return
    // the person may have scanned a website's code for signing in
    const webLogin = parseWebLoginLink(scannedText)
    if (webLogin) showWebLoginConfirm(webLogin)
    else this.match = core.verifyCompare({ scannedText, safetyCode })
  }

  mark(verified: boolean) {
    return this.run(async () => {
      await core.setVerified({ userId: this.userId, verified })
      this.close(true)
    })
  }
}

interface PartProps {
  readonly heading: string
  readonly children: ReactNode
}

const Part = ({ heading, children }: PartProps) => (
  <section className={style.part}>
    <h3>{heading}</h3>
    {children}
  </section>
)

interface ComparisonProps {
  readonly state: VerifyDialogState
  readonly info: core.VerifyView
}

const Comparison = observer(({ state, info }: ComparisonProps) => {
  const l = useL()
  const { match } = state
  const groups = info.safetyCode.split(' ')
  return (
    <>
      <p className={dialog.text}>{l.verifyExplain(info.name)}</p>
      <VerificationLabel state={info.verification} />
      <Part heading={l.accountYourAddress}>
        <p>{info.ownAddress}</p>
      </Part>
      <Part heading={l.verifyTheirAddress}>
        <p>{info.address}</p>
      </Part>
      <Part heading={l.verifySafetyCode}>
        <p role="img" aria-label={groups.join(', ')} data-key="safety-code" className={style.code}>
          {groups.map((group, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two groups may be the same, and none ever moves
            <span key={i}>{group}</span>
          ))}
        </p>
      </Part>
      <QrCode text={info.qr} label={l.verifyQrCodeLabel} />
      <Button
        data-key="verify-scan"
        variant="outlined"
        startIcon={<ScannerIcon />}
        sx={{ alignSelf: 'center' }}
        onClick={() => state.scan(info)}
      >
        {l.verifyScanTheirCode}
      </Button>
      {match !== undefined && (
        <p role="status" className={match ? style.same : style.different}>
          {match ? l.verifyCodesMatch : l.verifyCodeDifferent}
        </p>
      )}
    </>
  )
})

interface VerifyDialogProps {
  readonly userId: string
  readonly name: string
  readonly close: (changed: boolean) => void
}

const VerifyDialog = observer(({ userId, name, close }: VerifyDialogProps) => {
  const state = useViewState(() => new VerifyDialogState(userId, close))
  const l = useL()
  const { value } = state.info
  const isVerified = value?.verification === 'verified'
  const action = value && {
    key: isVerified ? 'verify-remove' : 'verify-mark',
    label: isVerified ? l.verifyRemove : l.verifyMark,
    run: () => state.mark(!isVerified),
  }
  return (
    <AppDialog title={l.verifyPerson(name)} width={460} action={action} closeLabel={l.actionClose} {...state.progress}>
      <WhenFetched fetched={state.info}>{(info) => <Comparison state={state} info={info} />}</WhenFetched>
    </AppDialog>
  )
})

/** Returns true if the person has marked the other as verified, or removed that mark. */
export const showVerifyDialog = async (userId: string, name: string) =>
  (await showDialog<boolean>((close) => <VerifyDialog userId={userId} name={name} close={close} />)) === true
