/** Moves a community to another node, chosen by how near it is. */
import CircularProgress from '@mui/material/CircularProgress'
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

interface MoveDialogProps {
  readonly communityName: string
  /** Where the community is now. */
  readonly serverAddress: string
  readonly close: (serverAddress: string) => void
}

class MoveDialogState extends ViewState {
  /** Absent until the core has answered. */
  @observableRef accessor nodes: readonly core.NodeLatencyView[] | undefined = undefined
  @observable accessor chosen: string | undefined = undefined
  @observable accessor error: string | undefined = undefined

  override async start() {
    try {
      this.nodes = await core.nodeLatencies()
    } catch (error) {
      this.nodes = []
      this.error = tr.loadFailed(errorText(error))
    }
  }
}

const MoveDialog = observer(({ communityName, serverAddress, close }: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState())
  const l = useL()
  const { nodes, chosen, error } = state
  const here = serverAddress.trim().replace(/\/+$/, '')
  const title = l.communityMoveTitle(communityName)
  return (
    <AppDialog
      title={title}
      width={460}
      action={{
        key: 'community-move',
        label: l.communityMoveConfirm,
        run: () => chosen !== undefined && close(chosen),
        disabled: chosen === undefined,
      }}
      error={error}
    >
      <p className={dialog.text}>{l.communityMoveExplain}</p>
      {nodes ? (
        <RadioGroup
          aria-label={title}
          sx={{ gap: 1 }}
          value={chosen ?? ''}
          onChange={({ target }) => {
            state.chosen = target.value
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
      ) : (
        <CircularProgress sx={{ alignSelf: 'center' }} />
      )}
    </AppDialog>
  )
})

/** Answers the address of the chosen node. */
export const showMoveDialog = (communityName: string, serverAddress: string) =>
  showDialog<string>((close) => (
    <MoveDialog communityName={communityName} serverAddress={serverAddress} close={close} />
  ))
