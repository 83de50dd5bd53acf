/** The dialog that adds another device to the account: shows a code to enter there, and asks before it lets the device in. */
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import CircularProgress from '@mui/material/CircularProgress'
import FormControlLabel from '@mui/material/FormControlLabel'
import LinearProgress from '@mui/material/LinearProgress'
import { observer } from 'mobx-react-lite'
import type { HistoryOfferView, HistoryProgressView } from '../../core_bridge/core'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { formatByteSize } from '../../l10n/byte_size'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import { bindChecked } from '../../toolkit/bind'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import style from './add_device_dialog.module.css'
import { AddDeviceState } from './add_device_state'
import { historyPercent, historyStatusText, isHistoryActive } from './history_text'
import { QrCode } from './qr_code'

/**
 * Passed down to the code step, the only one that closes the dialog with a value of its own.
 */
interface AddDeviceProps {
  /** `moves` is true if the person first wants to move the account to a node that the other device can reach. */
  readonly close: (moves: boolean) => void
}

interface StepProps {
  readonly state: AddDeviceState
}

interface CodeProps extends AddDeviceProps {
  readonly link: core.LinkView
  /** The account's home server. */
  readonly server: string
}

/**
 * Shows the same link as a picture to scan and as text to type. If the home server runs on this
 * machine, a warning and a button to move the account come first; that button closes the dialog
 * with true, which becomes the result of `showAddDeviceDialog`. It needs no `observer`, since the
 * dialog reads the state and passes plain values.
 */
const Code = ({ link: { code, qr }, server, close }: CodeProps) => {
  const l = useL()
  return (
    <>
      {isOnThisMachine(server) && (
        <>
          <p className={dialog.error}>{l.linkOnlyThisComputer}</p>
          <Button data-key="link-move" variant="outlined" sx={{ alignSelf: 'start' }} onClick={() => close(true)}>
            {l.communityMove}
          </Button>
        </>
      )}
      <p className={dialog.text}>{l.linkCodeExplain}</p>
      <QrCode text={qr} label={l.scanQrCode} />
      <output className={style.code} data-key="link-code">
        {code}
      </output>
      <p className={style.home}>{l.labelValue({ label: l.onboardHomeNode, value: server.replace('https://', '') })}</p>
      <p className={dialog.note}>{l.linkCodeWarning}</p>
      <p role="status" className={style.waiting}>
        <CircularProgress size={14} thickness={6} />
        {l.linkWaitingForDevice}
      </p>
    </>
  )
}

/**
 * Offers the history and, below it, the pictures. The pictures box sets `checked` after the bound
 * props, so it shows a tick only while history is ticked too. `sendFiles` itself keeps its value:
 * tick pictures, untick history, tick history again, and the pictures are ticked as before.
 * `approve` combines the two in the same way for the request.
 */
const HistoryChoices = observer(({ state, offer }: StepProps & { readonly offer: HistoryOfferView }) => {
  const l = useL()
  const { available, messageCount, messageBytes, fileBytes } = offer
  // `sendHistory` is still true here, but `approve` also looks at `available` and so sends
  // `withHistory: false`.
  if (!available) return <p className={dialog.note}>{l.historyNodeUnsupported}</p>
  // With no messages there is nothing to choose. `sendHistory` keeps its initial true, so the
  // approval still asks for history.
  if (messageCount === 0) return null
  const size = formatByteSize(l, messageBytes)
  return (
    <div className={style.choices}>
      <FormControlLabel
        data-key="send-history"
        label={l.historySendOffer({ count: messageCount, size })}
        control={<Checkbox {...bindChecked(state, 'sendHistory')} />}
      />
      {fileBytes > 0 && (
        <FormControlLabel
          data-key="send-pictures"
          className={style.further}
          disabled={!state.sendHistory}
          label={l.historyWithPictures(formatByteSize(l, fileBytes))}
          control={<Checkbox {...bindChecked(state, 'sendFiles')} checked={state.sendHistory && state.sendFiles} />}
        />
      )}
    </div>
  )
})

/**
 * Follows the transfer after the device was added. While `total` is 0 the percentage can't be
 * worked out, so the bar moves without a value. The stop button only tells the core; the text
 * changes when the state next polls the progress. Once the transfer is no longer active, just the
 * text is left.
 */
const Sending = ({ progress }: { readonly progress: HistoryProgressView }) => {
  const l = useL()
  return (
    <div className={style.sending}>
      <p role="status" data-key="history-progress" className={dialog.text}>
        {historyStatusText(l, progress)}
      </p>
      {isHistoryActive(progress) && (
        <>
          <LinearProgress
            variant={progress.total > 0 ? 'determinate' : 'indeterminate'}
            value={historyPercent(progress)}
            aria-label={l.historySending(historyPercent(progress))}
          />
          <Button data-key="history-stop" onClick={() => quietly(core.cancelHistory())}>
            {l.actionStop}
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * Draws one dialog for each stage of `state.step`; the state moves the steps on, and the buttons
 * only call it. Closing the dialog in any way removes this component and so disposes the state,
 * which cancels the link unless the step is 'done'.
 */
const AddDeviceDialog = observer(({ close }: AddDeviceProps) => {
  const state = useViewState(() => new AddDeviceState())
  const l = useL()
  const { step, link, offer, progress } = state
  const frame = { title: l.deviceAdd, width: 420 }
  // The question doesn't wait for `offer`. Who approves before it has arrived adds the device
  // without history, because `approve` requires `offer.available`.
  if (step === 'asking') {
    // Refusing needs no call of its own: the close button ends the dialog, and disposing the state
    // cancels the link.
    const approve = { key: 'link-approve', label: l.linkApproveYes, run: () => state.approve() }
    return (
      <AppDialog {...frame} action={approve} closeLabel={l.linkApproveNo}>
        <p className={style.question}>{l.linkApproveAsk}</p>
        {offer && <HistoryChoices state={state} offer={offer} />}
      </AppDialog>
    )
  }
  // Errors from getting a code, waiting and approving all end here. `startLink` clears the error
  // and goes back to 'opening', so the spinner shows until the new code is there.
  if (step === 'failed') {
    const again = { key: 'link-again', label: l.linkNewCode, run: () => state.startLink() }
    return (
      <AppDialog {...frame} action={again} closeLabel={l.actionClose} error={state.error}>
        {null}
      </AppDialog>
    )
  }
  if (step === 'done') {
    // `progress` is undefined if no history was asked for, and until the first poll has stored a
    // value; the button then just says close. Closing during a transfer is fine, as the step
    // 'done' keeps the link from being cancelled.
    const isStillSending = progress !== undefined && isHistoryActive(progress)
    return (
      // the new `key` makes this a new dialog, whose button gets the focus
      <AppDialog
        key="done"
        {...frame}
        closeLabel={isStillSending ? l.historyContinueInBackground : l.actionClose}
        focusButton
      >
        <p className={dialog.text}>{l.linkDone}</p>
        {progress?.direction === 'send' && <Sending progress={progress} />}
      </AppDialog>
    )
  }
  // Left are 'opening', 'showing' and 'adding'. Checking `link` alone wouldn't do: after a failure
  // it still holds the old code while the new one is fetched, and 'opening' must show the spinner
  // instead.
  return (
    <AppDialog {...frame} closeLabel={l.actionCancel} busy={step === 'adding'}>
      {step === 'showing' && link ? (
        <Code link={link} server={state.server} close={close} />
      ) : (
        <CircularProgress className={style.busy} />
      )}
    </AppDialog>
  )
})

/**
 * Resolves when the dialog is closed: with true if the person wants to move the account first. Message history that is being
 * sent continues.
 */
export const showAddDeviceDialog = () =>
  showDialog<boolean>((close) => <AddDeviceDialog close={close} />, { stays: true })
