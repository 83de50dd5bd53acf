/** Moves a community or the account to another node: one that is known, with how near it is, or one whose address the person has. */
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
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
  /** What else there is to say, once that is known. */
  readonly alsoSay?: () => Promise<string | undefined>
  /** Said while something large is on its way. */
  readonly underWay?: (server: string) => string
  /** Where it is now. */
  readonly serverAddress: string
  /** Moves it, and says so. */
  readonly move: (serverAddress: string) => Promise<unknown>
}

interface MoveDialogProps extends Moving {
  readonly close: (moved: boolean) => void
}

class MoveDialogState extends FormState {
  readonly nodes = new Fetched(core.nodeLatencies, tr.loadFailed)
  @observable accessor alsoSaid: string | undefined = undefined
  @observable accessor chosen = ''
  /** An address counts more than the choice above it. */
  @observable accessor address = ''
  @observable accessor underWay: string | undefined = undefined

  constructor(private readonly props: MoveDialogProps) {
    super()
  }

  override async start() {
    this.nodes.load()
    this.alsoSaid = await this.props.alsoSay?.()
  }

  async move() {
    const { address, chosen } = this
    await this.run(async () => {
      const serverAddress = address.trim() === '' ? chosen : core.checkNode({ serverAddress: address })
      this.underWay = this.props.underWay?.(serverName(serverAddress))
      await this.props.move(serverAddress)
      this.props.close(true)
    }, tr.communityMoveFailed)
    // whoever didn't wait for it still hears why it failed
    if (this.ended && this.error !== undefined) showNotice(this.error)
  }
}

const MoveDialog = observer((props: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState(props))
  const l = useL()
  const { chosen, address, busy, underWay } = state
  const { title, explain, serverAddress } = props
  const here = serverAddress.trim().replace(/\/+$/, '')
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
      // a large community takes its time
      goesOn
      closeLabel={busy ? l.actionClose : undefined}
    >
      {explain && <p className={dialog.text}>{explain}</p>}
      {state.alsoSaid && <p className={dialog.text}>{state.alsoSaid}</p>}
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
            {nodes.map(({ address, latencyMs }) => (
              <FormControlLabel
                key={address}
                value={address}
                disabled={address === here || latencyMs === undefined}
                control={<Radio />}
                label={
                  <>
                    <div>{address.replace('https://', '')}</div>
                    <p className={dialog.note}>
                      {address === here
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
          // with the beginning of an address in it, it looks like what it is
          inputLabel: { shrink: true },
          htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false },
        }}
      />
      {busy && underWay && (
        <p role="status" className={dialog.text}>
          {underWay}
        </p>
      )}
    </AppDialog>
  )
})

/** True when it has moved. */
export const showMoveDialog = (moving: Moving) =>
  showDialog<boolean>((close) => <MoveDialog {...moving} close={close} />)
