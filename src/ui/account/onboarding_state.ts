/** State of the first screen: checks what the person enters, and passes it to the application. */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { startData } from '../../platform/start_data'
import { ViewState } from '../../toolkit/view_state'
import { scanLinkCode } from './scan_link_code'

export interface OnboardingActions {
  /** The home server that is used unless the person chooses another. */
  readonly server: string
  /** Creates an account. `invite` is an invite link, or empty. */
  create(server: string, name: string, invite: string): void
  /** Opens an existing account with its recovery words. */
  restore(server: string, words: string): void
  /** Opens an existing account with a code from another device. */
  link(server: string, code: string): void
  /** Stops waiting for the other device. */
  cancelLink(): void
}

/** The node that an invite link leads to. */
const nodeOf = (invite: string) => /^((?:https?:\/\/)?[^/]+)\/join[/#]/.exec(invite)?.[1]

export class OnboardingState extends ViewState {
  @observable accessor name = ''
  @observable accessor nameError: string | undefined = undefined
  @observable accessor home: string
  /**
   * An invite link, or empty. The new account uses the node of the inviting community as its home, and joins that community.
   */
  @observable accessor invite = ''
  @observable accessor inviteError: string | undefined = undefined
  @observable accessor serverError: string | undefined = undefined
  /**
   * The section with the home server is open. A new account can ignore it, but for an existing account the person has to name
   * the server: neither recovery words nor a typed code contain it.
   */
  @observable accessor nodeShown = false
  @observable accessor words = ''
  @observable accessor code = ''
  @observable accessor haveAccount = false
  /** How to open an existing account: true with a code from another device, false with the recovery words. */
  @observable accessor withCode = false
  /** Known nodes that answered, fastest first. */
  @observable accessor nodes: readonly Required<core.NodeLatencyView>[] = []
  /** The fastest node, once `loadNodes` has filled it in as the home server of a new account. */
  @observable accessor suggested: string | undefined = undefined

  constructor(private readonly actions: OnboardingActions) {
    super()
    this.home = actions.server
  }

  override start() {
    // a server that was set with VELWYN_HOME isn't replaced by a faster one
    if (this.actions.server === startData().builtInHomeServer) this.loadNodes()
    // typing removes the error
    this.react(
      () => this.name,
      () => {
        this.nameError = undefined
      },
    )
    this.react(
      () => this.invite.trim(),
      (invite) => {
        this.inviteError = undefined
        this.home = nodeOf(invite) ?? this.suggested ?? this.actions.server
      },
    )
  }

  @computed get isSuggested() {
    return this.home === this.suggested
  }

  /** Replaces the address by its normal form and returns it. If it isn't an address, shows the error and returns undefined. */
  checkServer(): string | undefined {
    try {
      this.home = core.checkNode({ serverAddress: this.home })
      this.serverError = undefined
      return this.home
    } catch (error) {
      this.serverError = errorText(error)
      this.nodeShown = true
      return undefined
    }
  }

  showNode(shown: boolean) {
    this.nodeShown = shown
  }

  chooseNode(address: string) {
    this.home = address
    this.serverError = undefined
  }

  /**
   * Switches between a new and an existing account. A typed server stays in the field; the suggested one is for new accounts
   * only.
   */
  switchMode() {
    this.haveAccount = !this.haveAccount
    this.nodeShown = this.haveAccount
    const { server } = this.actions
    if (this.haveAccount && this.home === this.suggested) this.home = server
    else if (!this.haveAccount && this.suggested && this.home === server) this.home = this.suggested
  }

  submit() {
    const server = this.checkServer()
    if (server === undefined) return
    if (this.haveAccount) {
      if (this.withCode) this.actions.link(server, this.code.trim())
      else this.actions.restore(server, this.words)
      return
    }
    const [name, invite] = [this.name.trim(), this.invite.trim()]
    this.nameError = name === '' ? tr.displayNameMissing : undefined
    this.inviteError = invite === '' || nodeOf(invite) ? undefined : tr.errNotInviteLink
    if (this.nameError === undefined && this.inviteError === undefined) this.actions.create(server, name, invite)
  }

  /** Scans the code of another device and submits it at once: it contains the account's home server. */
  async scan() {
    const found = await scanLinkCode()
    if (!found || this.ended) return
    this.home = found.server
    this.code = found.code
    this.submit()
  }

  private async loadNodes() {
    const known = (await quietly(core.nodeLatencies())) ?? []
    if (this.ended) return
    this.nodes = known.flatMap(({ address, latencyMs }) => (latencyMs === undefined ? [] : { address, latencyMs }))
    const [first] = this.nodes
    if (first && !this.haveAccount && this.home === this.actions.server) {
      this.home = first.address
      this.suggested = first.address
    }
  }
}
