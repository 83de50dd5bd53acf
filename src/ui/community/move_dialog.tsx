/** Moves a community to another node: one that is known, with how near it is, or one whose address the person has. */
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
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'

interface MoveDialogProps {
  readonly communityName: string
  /** Where the community is now. */
  readonly serverAddress: string
  readonly close: (serverAddress: string) => void
}

class MoveDialogState extends FormState {
  readonly nodes = new Fetched(core.nodeLatencies, tr.loadFailed)
  @observable accessor chosen = ''
  /** An address counts more than the choice above it. */
  @observable accessor address = ''

  constructor(private readonly close: (serverAddress: string) => void) {
    super()
  }

  override start() {
    this.nodes.load()
  }

  move() {
    const { address, chosen } = this
    return this.run(async () => this.close(address.trim() === '' ? chosen : core.checkNode({ serverAddress: address })))
  }
}

const MoveDialog = observer(({ communityName, serverAddress, close }: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState(close))
  const l = useL()
  const { chosen, address } = state
  const here = serverAddress.trim().replace(/\/+$/, '')
  const title = l.communityMoveTitle(communityName)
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
    >
      <p className={dialog.text}>{l.communityMoveExplain}</p>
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
        label={l.communityMove}
        placeholder="https://"
        {...bindText(state, 'address')}
        slotProps={{ htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
})

/** Answers the address of the chosen node. */
export const showMoveDialog = (communityName: string, serverAddress: string) =>
  showDialog<string>((close) => (
    <MoveDialog communityName={communityName} serverAddress={serverAddress} close={close} />
  ))
