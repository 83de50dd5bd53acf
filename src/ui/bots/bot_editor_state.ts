/**
 * State of the dialog that edits a bot's rules. They exist as blocks and as text; a change to one updates the other, and the
 * core checks both.
 */
import { observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { everyone } from '../roles/role_name'
import { allowNamedChannels } from './access_dialog'
import { showBlockDialog } from './block_dialog'
import type { BotTargets } from './block_fields'
import { showBlockPalette } from './block_palette'
import {
  type BotBlock,
  type BotFlow,
  deepestLevel,
  depthAfter,
  lineNumberInText,
  newBlock,
  testEventFor,
} from './flow_document'

export interface EditedBot {
  readonly community: core.CommunityView
  readonly bot: core.BotView
  /** The rules to start with. */
  readonly rules: string
}

/** A block in the list. Its id stays the same when the block is edited or moved. */
export interface EditedLine {
  readonly id: number
  readonly depth: number
  readonly block: BotBlock
}

type EditorTab = 'blocks' | 'text'

export class BotEditorState extends FormState {
  @observable accessor tab: EditorTab = 'blocks'
  @observable accessor enabled: boolean
  @observable accessor rules = ''
  @observable accessor name = ''
  @observable accessor about = ''
  @observableRef accessor lines: readonly EditedLine[] = []
  /** The index of the selected block: tests start there, and new blocks are inserted below it. */
  @observable accessor selected: number | undefined = undefined
  @observableRef accessor problems: readonly core.ProblemView[] = []
  @observableRef accessor neededPermissions: readonly string[] = []
  /** The rules can't be shown as blocks. */
  @observable accessor isTextOnly = false
  @observableRef accessor roles: readonly core.RoleView[] = []
  /** Permissions of the bot's own roles and of the role that everyone has. */
  @observableRef private accessor granted: readonly core.PermsView[] = []
  @observable accessor testEvent = 'message'
  @observable accessor testText = 'hello'
  readonly test: Fetched<core.TestRunView>
  #nextId = 0

  constructor(
    private readonly edited: EditedBot,
    private readonly close: () => void,
  ) {
    super()
    const { community, bot, rules } = edited
    this.enabled = bot.running && bot.error === ''
    this.test = new Fetched(() =>
      core.botTest({
        communityId: community.communityId,
        rules: this.rules,
        eventKind: this.testEvent,
        text: this.testText,
        line: lineNumberInText(this.selected ?? 0),
      }),
    )
    this.#blocksFromText(rules)
    Object.assign(this, testEventFor(this.lines[0]?.block))
  }

  /** Loads the community's roles and the bot's permissions. If that fails, the editor works without a choice of roles. */
  override async start() {
    const { community, bot } = this.edited
    const { communityId } = community
    const { roles = [] } = (await quietly(core.moderation({ communityId }))) ?? {}
    // with an empty token the answer always contains the members
    const { members = [] } = (await quietly(core.membersUpdate({ communityId, token: '' }))) ?? {}
    const { roleIds = [] } = members.find(({ userId }) => userId === bot.id) ?? {}
    this.roles = roles.filter(({ roleId }) => roleId !== everyone)
    this.granted = roles.flatMap(({ roleId, perms }) => (roleId === everyone || roleIds.includes(roleId) ? perms : []))
  }

  /** The same as `rules`, for `useStored`: when it sets the rules after a restart, the blocks are updated too. */
  get written() {
    return this.rules
  }

  set written(rules: string) {
    this.#blocksFromText(rules)
  }

  get targets(): BotTargets {
    return { channels: this.edited.community.channels, roles: this.roles }
  }

  get missingPermissions() {
    const may = (name: keyof core.PermsView) => this.granted.some((perms) => perms[name])
    const isGranted = new Map([
      ['send', may('send')],
      ['react', true], // needs no permission
      ['kick', may('kick')],
      ['manage_roles', may('manageRoles')],
      ['manage_messages', may('manageMessages')],
    ])
    return this.neededPermissions.filter((need) => !isGranted.get(need))
  }

  get canSave() {
    return this.problems.length === 0 || !this.enabled
  }

  openTab(tab: EditorTab) {
    if (tab === 'text') this.#textFromBlocks()
    else this.#blocksFromText(this.rules)
    this.tab = tab
  }

  typeRules(rules: string) {
    this.rules = rules
    this.#check(rules)
  }

  describe(about: Partial<Pick<BotFlow, 'name' | 'about'>>) {
    Object.assign(this, about)
    this.#textFromBlocks()
  }

  async addBlock() {
    const kind = await showBlockPalette()
    if (kind === undefined || this.ended) return
    const index = this.selected === undefined ? this.lines.length : this.selected + 1
    const block = newBlock(kind)
    const line = { id: this.#nextId++, depth: depthAfter(this.lines[index - 1], block), block }
    this.#change(this.lines.toSpliced(index, 0, line), index)
    await this.editBlock(index)
  }

  async editBlock(index: number) {
    const line = this.lines[index]
    const block = line && (await showBlockDialog(line.block, this.targets))
    if (block && !this.ended) this.#change(this.lines.with(index, { ...line, block }), index)
  }

  moveBlock(from: number, to: number) {
    const line = this.lines[from]
    if (line && to >= 0 && to < this.lines.length) {
      this.#change(this.lines.toSpliced(from, 1).toSpliced(to, 0, line), to)
    }
  }

  indentBlock(index: number, levels: number) {
    const line = this.lines[index]
    const depth = (line?.depth ?? 0) + levels
    if (line && depth >= 0 && depth <= deepestLevel) this.#change(this.lines.with(index, { ...line, depth }), index)
  }

  removeBlock(index: number) {
    this.#change(this.lines.toSpliced(index, 1), undefined)
  }

  runTest() {
    if (this.#updateText()) this.test.load()
  }

  forgetTestValues() {
    core.botTestReset()
    this.test.value = undefined
  }

  save() {
    if (!this.#updateText()) return
    const { community, bot } = this.edited
    const ids = { communityId: community.communityId, botId: bot.id }
    return this.run(async () => {
      // only the owner can let a bot read encrypted channels; others get an error if the rules need more of them
      if (this.enabled && community.isOwner && !(await allowNamedChannels(ids, this.rules))) return
      await core.saveBot({ ...ids, rules: this.rules, running: this.enabled })
      this.close()
    })
  }

  #change(lines: readonly EditedLine[], selected: number | undefined) {
    runInAction(() => {
      this.lines = lines
      this.selected = selected
    })
    this.#textFromBlocks()
  }

  /** Brings the text up to date, which is what is tested and saved. Returns false if that fails. */
  #updateText() {
    return this.tab === 'text' || this.#textFromBlocks()
  }

  /** Updates the text, its problems and the needed permissions from the blocks. Returns false if that fails. */
  #textFromBlocks() {
    if (this.isTextOnly) return true
    const { name, about, lines } = this
    const flow: BotFlow = { name, about, lines: lines.map(({ depth, block }) => ({ depth, block })) }
    try {
      const { text, problems, neededPermissions } = core.flowText({ blocks: JSON.stringify(flow) })
      Object.assign(this, { rules: text, problems, neededPermissions })
      return true
    } catch (error) {
      this.error = errorText(error)
      return false
    }
  }

  #check(rules: string): BotFlow | undefined {
    const { blocks, problems, neededPermissions } = core.flowCheck({ rules })
    Object.assign(this, { problems, neededPermissions, isTextOnly: blocks === undefined })
    return blocks === undefined ? undefined : JSON.parse(blocks)
  }

  #blocksFromText(rules: string) {
    this.rules = rules
    const flow = this.#check(rules)
    if (!flow) return
    const { name = '', about = '', lines } = flow
    Object.assign(this, {
      name,
      about,
      lines: lines.map((line) => ({ ...line, id: this.#nextId++ })),
      selected: undefined,
    })
    // removes empty lines from the text: problems name a line number, which has to match the block's position
    this.#textFromBlocks()
  }
}
