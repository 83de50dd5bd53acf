/** Moves a community to another node, chosen by how near it is. */
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'

interface MoveDialogProps {
  readonly communityName: string
  /** Where the community is now. */
  readonly serverAddress: string
  readonly close: (serverAddress: string) => void
}

class MoveDialogState extends ViewState {
  readonly nodes = new Fetched(core.nodeLatencies, tr.loadFailed)
  @observable accessor chosen: string | undefined = undefined

  override start() {
    this.nodes.load()
  }
}

const MoveDialog = observer(({ communityName, serverAddress, close }: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState())
  const l = useL()
  const { chosen } = state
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
    >
      <p className={dialog.text}>{l.communityMoveExplain}</p>
      <WhenFetched fetched={state.nodes}>
        {(nodes) => (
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
        )}
      </WhenFetched>
    </AppDialog>
  )
})

/** Answers the address of the chosen node. */
export const showMoveDialog = (communityName: string, serverAddress: string) =>
  showDialog<string>((close) => (
    <MoveDialog communityName={communityName} serverAddress={serverAddress} close={close} />
  ))
