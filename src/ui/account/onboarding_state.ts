/** Collects what a new account, or the way back into an old one, needs, and hands it to the application. */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { startData } from '../../platform/start_data'
import { ViewState } from '../../toolkit/view_state'
import { scanLinkCode } from './scan_link_code'

export interface OnboardingActions {
  /** The home server's address that the application would use. */
  readonly server: string
  /** `invite` is the link by which the person came, or empty. */
  open(server: string, name: string, invite: string): void
  restore(server: string, words: string): void
  link(server: string, code: string): void
  /** Ends the wait for the other device. */
  cancelLink(): void
}

/** The node that an invite link leads to. */
const nodeOf = (invite: string) => /^((?:https?:\/\/)?[^/]+)\/join[/#]/.exec(invite)?.[1]

export class OnboardingState extends ViewState {
  @observable accessor name = ''
  @observable accessor nameError: string | undefined = undefined
  @observable accessor home: string
  /** Whoever was invited lives where those are who invited them, and comes to their community at once. */
  @observable accessor invite = ''
  @observable accessor inviteError: string | undefined = undefined
  @observable accessor serverError: string | undefined = undefined
  /** Whoever makes an account needn't care where it lives. Whoever has one says it: neither words nor a typed code do. */
  @observable accessor nodeShown = false
  @observable accessor words = ''
  @observable accessor code = ''
  @observable accessor haveAccount = false
  /** With an account: a code from another device, or the recovery words. */
  @observable accessor linkMode = false
  /** Known nodes that answered, fastest first. */
  @observable accessor nodes: readonly core.NodeLatencyView[] = []
  /** The address that was put into the field for the person. */
  @observable accessor suggested: string | undefined = undefined

  constructor(private readonly actions: OnboardingActions) {
    super()
    this.home = actions.server
  }

  override start() {
    if (this.actions.server === startData().builtInHomeServer) this.loadNodes()
    // what was missing may be there now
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

  /** Puts the address into its normal form; nothing when it is none. */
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

  /** A server that the person typed stays; one that was suggested belongs to new accounts only. */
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
      if (this.linkMode) this.actions.link(server, this.code.trim())
      else this.actions.restore(server, this.words)
      return
    }
    const [name, invite] = [this.name.trim(), this.invite.trim()]
    this.nameError = name === '' ? tr.displayNameMissing : undefined
    this.inviteError = invite === '' || nodeOf(invite) ? undefined : tr.errNotInviteLink
    if (this.nameError === undefined && this.inviteError === undefined) this.actions.open(server, name, invite)
  }

  /** A code that was scanned says where the account is at home, and goes off at once. */
  async scan() {
    const found = await scanLinkCode()
    if (!found || this.ended) return
    const [server = '', code = ''] = found
    this.home = server
    this.code = code
    this.submit()
  }

  private async loadNodes() {
    const known = (await quietly(core.nodeLatencies())) ?? []
    if (this.ended) return
    this.nodes = known.filter(({ latencyMs }) => latencyMs !== undefined)
    const [first] = this.nodes
    if (first && !this.haveAccount && this.home === this.actions.server) {
      this.home = first.address
      this.suggested = first.address
    }
  }
}
