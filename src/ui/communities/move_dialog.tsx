/** Moves a community to another node: one that is known, with how near it is, or one whose address the person has. */
import FormControlLabel from '@mui/material/FormControlLabel'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { serverName } from '../parts/server_name'
import { WhenFetched } from '../parts/when_fetched'

interface MoveDialogProps {
  readonly community: core.CommunityView
  readonly close: (moved: boolean) => void
}

/**
 * Holds the two ways to name the new node, the chosen one and the typed one, and carries out the
 * move with whichever counts.
 */
class MoveDialogState extends FormState {
  readonly nodes = new Fetched(core.nodeLatencies, tr.loadFailed)
  @observable accessor hasBots = false
  @observable accessor chosen = ''
  /** An address counts more than the choice above it. */
  @observable accessor address = ''
  /** What is said while it moves. */
  @observable accessor underWay = ''

  constructor(private readonly props: MoveDialogProps) {
    super()
  }

  /**
   * Starts loading the nodes without waiting for them, so the question about bots isn't held up by
   * the list of latencies. No answer about the bots counts as none, and the extra paragraph stays
   * away.
   */
  override async start() {
    this.nodes.load()
    this.hasBots = ((await quietly(core.bots(this.props.community))) ?? []).length > 0
  }

  /**
   * Moves the community and closes the dialog with true. `run` covers the whole sequence, the
   * check of the address included, so an error from that check is reported like a failed move.
   */
  async move() {
    const { address, chosen } = this
    const { community, close } = this.props
    await this.run(async () => {
      const serverAddress = address.trim() === '' ? chosen : core.checkNode({ serverAddress: address })
      const names = { community: community.name, server: serverName(serverAddress) }
      // Set before the request, since the dialog shows this text while it is busy.
      this.underWay = tr.communityMoving(names)
      await core.moveCommunity({ communityId: community.communityId, serverAddress })
      // Reached only when the move has succeeded.
      showNotice(tr.communityMoved(names))
      close(true)
    }, tr.communityMoveFailed)
    // whoever didn't wait for it still hears why it failed
    if (this.ended && this.error !== undefined) showNotice(this.error)
  }
}

const MoveDialog = observer((props: MoveDialogProps) => {
  const state = useViewState(() => new MoveDialogState(props))
  const l = useL()
  const { chosen, address, busy, underWay } = state
  const { name, serverAddress } = props.community
  const here = serverAddress.trim().replace(/\/+$/, '')
  const title = l.communityMoveTitle(name)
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
      <p className={dialog.text}>{l.communityMoveExplain}</p>
      {state.hasBots && <p className={dialog.text}>{l.communityMoveBots}</p>}
      <WhenFetched fetched={state.nodes}>
        {(nodes) => (
          <RadioGroup
            aria-label={title}
            sx={{ gap: 1 }}
            value={address.trim() === '' ? chosen : ''}
            onChange={({ target }) => {
              state.chosen = target.value
              // Otherwise the typed address would still win in `move`, and the group, whose value
              // is empty while there is an address, wouldn't show the choice. The other way round
              // nothing is cleared: typing leaves `chosen` alone, so the earlier choice is back
              // once the field is emptied.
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
        slotProps={{
          // with the beginning of an address in it, it looks like what it is
          inputLabel: { shrink: true },
          htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false },
        }}
      />
      {busy && (
        <p role="status" className={dialog.text}>
          {underWay}
        </p>
      )}
    </AppDialog>
  )
})

/** True when it has moved. */
export const showMoveDialog = (community: core.CommunityView) =>
  showDialog<boolean>((close) => <MoveDialog community={community} close={close} />)
