/**
 * The account's home node. If the person started without knowing a node, it is this computer, where others can't reach them.
 * Once they are in a community on another node, a strip above everything offers to move the account there.
 */
import HomeIcon from '@mui/icons-material/HomeOutlined'
import { computed, observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import { HomePart } from '../home/home_part'
import type { HomeScreenState } from '../home/home_screen_state'
import { BusyButton } from '../parts/busy_button'
import { serverName } from '../parts/server_name'
import { StoredIds } from '../parts/stored_ids'
import { Strip } from '../parts/strip'
import { moveAccount } from './move_account'

export class OwnHome extends HomePart {
  /** The home node's address. */
  @observable accessor server = ''
  /** Nodes that the person has declined to move to. */
  readonly #declined = new StoredIds('homes-declined')

  override start() {
    this.#declined.load()
    this.server = this.home.props.account.serverAddress
    this.own(onCoreEvent('profile', () => this.#refresh()))
  }

  async #refresh() {
    const account = await quietly(core.accountInfo())
    if (account) this.server = account.serverAddress
  }

  /** The nodes of communities on other computers, whose members can't reach this computer. */
  get #nodesElsewhere() {
    return this.home.data.communities.flatMap(({ kind, serverAddress }) =>
      kind === 'community' && !isOnThisMachine(serverAddress) ? serverAddress : [],
    )
  }

  /** The node that the strip offers to move to. */
  @computed get offeredNode() {
    return isOnThisMachine(this.server) ? this.#nodesElsewhere.find((server) => !this.#declined.has(server)) : undefined
  }

  /** Declines all nodes that could be offered now. The person is asked again once they join a community on a further node. */
  decline() {
    for (const server of this.#nodesElsewhere) this.#declined.add(server)
  }
}

class HomeOfferState extends FormState {
  move(serverAddress: string) {
    return this.run(() => moveAccount(serverAddress), tr.communityMoveFailed)
  }
}

export const HomeOffer = observer(({ home }: { readonly home: HomeScreenState }) => {
  const state = useViewState(() => new HomeOfferState())
  const l = useL()
  const { offeredNode } = home.ownHome
  if (offeredNode === undefined) return null
  const { busy, error } = state
  return (
    <Strip
      data-key="home-offer"
      icon={<HomeIcon fontSize="small" />}
      actions={
        <>
          <BusyButton size="small" data-key="home-offer-no" busy={busy} onClick={() => home.ownHome.decline()}>
            {l.batteryAskNotNow}
          </BusyButton>
          <BusyButton
            size="small"
            variant="contained"
            data-key="home-offer-yes"
            busy={busy}
            onClick={() => state.move(offeredNode)}
          >
            {l.accountMoveYes}
          </BusyButton>
        </>
      }
    >
      {error ?? `${l.accountOnlyHere} ${l.accountMoveThere(serverName(offeredNode))}`}
    </Strip>
  )
})
