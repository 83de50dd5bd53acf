/**
 * The dialog that moves a community or the account to another node. The person chooses a known node, shown with its latency, or
 * enters an address.
 */
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from './app_dialog'
import dialog from './app_dialog.module.css'
import { serverName } from './server_name'
import { WhenFetched } from './when_fetched'

interface Moving {
  readonly title: string
  readonly explain: string | undefined
  /** Loads one more paragraph, which is shown when it is there. */
  readonly loadNote?: () => Promise<string | undefined>
  /** Shown while a large move is running. */
  readonly progressText?: (server: string) => string
  /** The node from which the community or account moves. */
  readonly presentAddress: string
  /** Moves the community or account, and shows a notice about that. */
  readonly move: (newAddress: string) => Promise<unknown>
}

interface MoveDialogProps extends Moving {
  readonly close: (moved: boolean) => void
}

class MoveDialogState extends FormState {
  readonly nodes = new Fetched(core.nodeLatencies, tr.loadFailed)
  @observable accessor note: string | undefined = undefined
  @observable accessor chosen = ''
  /** An address that the person has entered. It is used instead of `chosen`. */
  @observable accessor address = ''
  @observable accessor progressText: string | undefined = undefined

  constructor(private readonly props: MoveDialogProps) {
    super()
  }

  override async start() {
    this.nodes.load()
    this.note = await this.props.loadNote?.()
  }

  async move() {
    const { address, chosen } = this
    await this.run(async () => {
      // `checkNode` returns the address in its normal form, and throws if it can't be that of a node
      const newAddress = address.trim() === '' ? chosen : core.checkNode({ serverAddress: address })
      this.progressText = this.props.progressText?.(serverName(newAddress))
      await this.props.move(newAddress)
      this.props.close(true)
    }, tr.communityMoveFailed)
    // the dialog was closed before this ended, so a notice shows the error
    if (this.ended && this.error !== undefined) showNotice(this.error)
  }
}

const MoveDialog = observer((props: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState(props))
  const l = useL()
  const { chosen, address, busy, progressText } = state
  const { title, explain, presentAddress } = props
  const presentNode = presentAddress.trim().replace(/\/+$/, '')
  // nobody else could reach what moves to this computer's own node
  const isOffered = ({ address }: core.NodeLatencyView) => address === presentNode || !isOnThisMachine(address)
  return (
    <AppDialog
      title={title}
      width={460}
      action={{
        key: 'community-move',
        label: l.communityMoveConfirm,
        run: () => state.move(),
        disabled: chosen === '' && address.trim() === '',
      }}
      {...state.progress}
      // a large community takes long, so the dialog can be closed meanwhile
      runsInBackground
      closeLabel={busy ? l.actionClose : undefined}
    >
      {explain && <p className={dialog.text}>{explain}</p>}
      {state.note && <p className={dialog.text}>{state.note}</p>}
      <WhenFetched fetched={state.nodes}>
        {(nodes) => (
          <RadioGroup
            aria-label={title}
            sx={{ gap: 1 }}
            value={address.trim() === '' ? chosen : ''}
            onChange={({ target }) => {
              state.chosen = target.value
              state.address = ''
            }}
          >
            {nodes.filter(isOffered).map(({ address, latencyMs }) => (
              <FormControlLabel
                key={address}
                value={address}
                disabled={address === presentNode || latencyMs === undefined}
                control={<Radio />}
                label={
                  <>
                    <div>{address.replace('https://', '')}</div>
                    <p className={dialog.note}>
                      {address === presentNode
                        ? l.communityMoveHere
                        : latencyMs === undefined
                          ? l.communityMoveNoAnswer
                          : l.communityMoveLatency(latencyMs)}
                    </p>
                  </>
                }
              />
            ))}
          </RadioGroup>
        )}
      </WhenFetched>
      <TextField
        data-key="move-address"
        label={l.moveOtherAddress}
        placeholder="https://"
        {...bindText(state, 'address')}
        autoFocus
        slotProps={{
          // keeps the label above the field, so that the beginning of an address can be seen in it
          inputLabel: { shrink: true },
          htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false },
        }}
      />
      {busy && progressText && (
        <p role="status" className={dialog.text}>
          {progressText}
        </p>
      )}
    </AppDialog>
  )
})

/** Returns true if the community or account has moved. */
export const showMoveDialog = (moving: Moving) =>
  showDialog<boolean>((close) => <MoveDialog {...moving} close={close} />)
