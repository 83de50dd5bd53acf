/**
 * People without a window, for tests of the core. Each has a page core and a device store in this process. They share a real
 * home node, which runs in another process.
 */

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { build } from 'vite'
import { WebSocket } from 'ws'
import { openDatabase } from '../core/node/database'
import { Files } from '../core/node/files'
import { Rows } from '../core/node/rows'
import { openCore } from '../core/page/main'
import { DeviceStore } from '../host/device_store'
import { hostOperations } from '../host/operations'
import { servingProcess } from '../host/system/data_directory'
import * as core from '../src/core_bridge/core'
import { decodeReply, type Operation } from '../src/core_bridge/operations'
import { decode, encode, text } from '../src/core_bridge/wire'
import { endAfterTests } from './ends'
import type { TcpLine } from './tcp_line'

// globals that browsers have and Node.js lacks
Object.assign(globalThis, { WebSocket })
globalThis.navigator ??= { userAgent: 'Linux' } as Navigator

const root = join(import.meta.dirname, '..')

/** Builds the node's program from the present sources. `alter` can change each source file. */
const buildNode = async (alter = (source: string) => source) => {
  const folder = join(root, 'node_modules/.cache')
  mkdirSync(folder, { recursive: true })
  const outDir = mkdtempSync(join(folder, 'velwyn-node-'))
  await build({
    configFile: false,
    logLevel: 'error',
    root,
    plugins: [{ name: 'alter', enforce: 'pre', transform: alter }],
    ssr: { noExternal: ['ws', '@scure/bip39', '@scure/base', '@noble/hashes'], external: ['better-sqlite3'] },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: false,
      target: 'node20',
      minify: false,
      rolldownOptions: { input: { main: 'core/node/main.ts', relay: 'core/relay/main.ts' } },
    },
  })
  return outDir
}

/** A home node in its own process, which can be killed and restarted. */
export class TestNode {
  readonly folder = mkdtempSync(join(tmpdir(), 'velwyn-node-'))
  #process: ChildProcess | undefined

  private constructor(
    private readonly program: string,
    /** The program was built for another test node, which deletes it. */
    private readonly sharesProgram: boolean,
    /** Environment variables beside the usual ones. */
    private readonly settings: NodeJS.ProcessEnv,
  ) {
    endAfterTests(() => this.end())
  }

  static async start(builtProgram?: string, settings: NodeJS.ProcessEnv = {}) {
    const node = new TestNode(builtProgram ?? (await buildNode()), builtProgram !== undefined, settings)
    await node.start()
    return node
  }

  /** Starts a node whose program was built from altered sources. */
  static async startAltered(alter: (source: string) => string) {
    const node = new TestNode(await buildNode(alter), false, {})
    await node.start()
    return node
  }

  /**
   * Restarts the node with the data folder of an earlier version. It uses the same port as before, because people know the node
   * by its address.
   */
  async continueFrom(folder: string) {
    await this.kill()
    rmSync(this.folder, { recursive: true })
    cpSync(folder, this.folder, { recursive: true })
    for (;;) {
      try {
        return await this.start()
      } catch {
        await wait(1000) // another run of this test is using the port
      }
    }
  }

  get address() {
    const serving = servingProcess(this.folder)
    if (!serving) throw new Error('the node is not running')
    return serving.address
  }

  async start() {
    // with "any", the node doesn't limit how much people do in a minute
    const usualSettings = { VELWYN_NODE_DIR: this.folder, VELWYN_NODE_PACE: 'any' }
    const environment = { ...process.env, ...usualSettings, ...this.settings }
    // the node shares the pipe for errors with its relay, so `kill` can wait until both have ended
    this.#process = spawn(process.execPath, [join(this.program, 'main.js')], {
      env: environment,
      stdio: ['ignore', 'inherit', 'pipe'],
    })
    this.#process.stderr?.on('data', (text) => process.stderr.write(text))
    while (servingProcess(this.folder)?.pid !== this.#process.pid) {
      if (this.#process.exitCode !== null) throw new Error(`the node ended with ${this.#process.exitCode}`)
      await wait(5)
    }
  }

  /** Starts the program a second time, without the files that name the running one. Returns its exit code. */
  async startSecondProcess() {
    for (const name of ['serving.json', 'port']) rmSync(join(this.folder, name))
    const environment = { ...process.env, VELWYN_NODE_DIR: this.folder }
    const [code] = await once(spawn(process.execPath, [join(this.program, 'main.js')], { env: environment }), 'exit')
    return code
  }

  async kill() {
    const running = this.#process
    if (!running || running.exitCode !== null || running.signalCode !== null) return
    // waits for the relay too: it may still be starting, and needs the program's files
    const gone = once(running, 'close')
    running.kill('SIGKILL')
    await gone
  }

  /** Copies the data folder as it is now, for `restore`. */
  async backUp() {
    await this.kill()
    rmSync(this.#backup, { recursive: true, force: true })
    cpSync(this.folder, this.#backup, { recursive: true })
    await this.start()
  }

  /** Restores the folder that `backUp` has copied. The node loses everything that it got since. */
  async restore() {
    await this.kill()
    rmSync(this.folder, { recursive: true })
    cpSync(this.#backup, this.folder, { recursive: true })
    await this.start()
  }

  get #backup() {
    return `${this.folder}-backup`
  }

  /** Changes the node's rows directly, as its operator could. */
  async alter<T>(change: (rows: Rows, files: Files) => T) {
    await this.kill()
    const database = openDatabase(this.folder)
    const rows = new Rows(database)
    const result = database.transaction(() => change(rows, new Files(database, Number.POSITIVE_INFINITY)))()
    rows.keepLatest()
    database.close()
    await this.start()
    return result
  }

  /** Queries the running node's database. Returns the first column of each row. */
  select(query: string, ...parameters: readonly unknown[]) {
    const database = new Database(join(this.folder, 'node.db'), { readonly: true })
    const found = database
      .prepare(query)
      .pluck()
      .all(...parameters)
    database.close()
    return found
  }

  /** The contents of all files of the node, as one text. */
  get files() {
    return readdirSync(this.folder)
      .map((name) => readFileSync(join(this.folder, name), 'latin1'))
      .join()
  }

  /** Contains the device folders of the node's people. It is deleted with the node. */
  get peopleFolder() {
    return `${this.folder}-people`
  }

  /** Starts a second node with the same program. */
  startAnother(settings?: NodeJS.ProcessEnv) {
    return TestNode.start(this.program, settings)
  }

  /** Starts a node that people can only reach over a bad line. */
  async startBehind(line: TcpLine) {
    const node = await this.startAnother({ VELWYN_URL: line.address })
    line.nodePort = servingProcess(node.folder)?.port ?? 0
    return node
  }

  async end() {
    await this.kill()
    for (const folder of [this.folder, this.#backup, this.peopleFolder])
      rmSync(folder, { recursive: true, force: true })
    if (!this.sharesProgram) rmSync(this.program, { recursive: true, force: true })
  }
}

/** A community with one channel, and functions that write and read there. */
export class Room {
  constructor(
    readonly communityId: string,
    readonly channelId: string,
  ) {}

  static async create(owner: Person, { encrypted = true, name = 'Garden' } = {}) {
    const communityId = await owner.ask(core.createCommunity, { name })
    const channel = { communityId, name: 'general', encrypted, isPrivate: false, roleIds: [] }
    return new Room(communityId, await owner.ask(core.createChannel, channel))
  }

  async addMembers(owner: Person, ...people: readonly Person[]) {
    const joinAddress = await owner.ask(core.createInvite, { communityId: this.communityId, validDays: 7 })
    for (const person of people) await person.ask(core.joinLink, { joinAddress })
  }

  /** Puts a message into the outbox and returns its id. */
  queue({ ask }: Person, text: string, replyMessageId?: string) {
    return ask(core.queueMessage, { ...this, text, replyMessageId, files: [], fallbackText: '' })
  }

  async say(person: Person, text: string, replyMessageId?: string) {
    const localId = await this.queue(person, text, replyMessageId)
    await person.ask(core.sendQueued, { localId })
    return localId
  }

  /** The channel's messages as this person sees them after a sync. */
  async lines(person: Person, limit = 100) {
    await person.ask(core.sync)
    const { lines = [] } = await person.ask(core.linesUpdate, { ...this, limit, token: '' })
    return lines
  }

  async texts(person: Person) {
    return (await this.lines(person, 1000)).map(({ text }) => text)
  }

  async channel(person: Person) {
    const community = await person.community(this.communityId)
    return community?.channels.find(({ channelId }) => channelId === this.channelId)
  }
}

type Args<A> = keyof A extends never ? [] : [args: A]

/** An account on one device. */
export class Person {
  /** The device's data folder. */
  readonly folder: string
  readonly events: string[] = []
  account!: core.AccountView
  /** Warnings about what couldn't be restored with the recovery words. */
  warnings: readonly string[] = []
  #store!: DeviceStore
  #core!: ReturnType<typeof openCore>

  private constructor(
    readonly name: string,
    private readonly node: string,
    /** Gets a device folder for each person. */
    private readonly peopleFolder: string,
  ) {
    mkdirSync(peopleFolder, { recursive: true })
    this.folder = mkdtempSync(join(peopleFolder, `${name}-`))
  }

  static async create(name: string, node: TestNode) {
    const person = new Person(name, node.address, node.peopleFolder)
    await person.open()
    return person
  }

  /** A person whose device folder comes from an earlier version. */
  static async continueFrom(name: string, node: TestNode, folder: string) {
    const person = new Person(name, node.address, node.peopleFolder)
    cpSync(folder, person.folder, { recursive: true })
    await person.open()
    return person
  }

  static gather<N extends readonly string[]>(node: TestNode, ...names: N) {
    return Promise.all(names.map((name) => Person.create(name, node))) as Promise<{ [K in keyof N]: Person }>
  }

  /** Opens the account on a new device, with its recovery words. */
  async onNewDevice() {
    const other = this.onEmptyDevice()
    await other.open((await this.ask(core.recoveryWords)).join(' '))
    return other
  }

  /** Opens the account on a new device that this one adds, by default with the message history. */
  async onAddedDevice({ withHistory = true } = {}) {
    const { code } = await this.ask(core.startLink)
    const other = this.onEmptyDevice()
    const linked = other.link(code)
    while (!(await this.ask(core.waitLink)));
    await this.ask(core.approveDevice, { withHistory, withFiles: false, deviceName: 'Linux' })
    await linked
    return other
  }

  /** Another device of the same person, without an account as yet. `node` is the one whose address is typed there. */
  onEmptyDevice(node?: TestNode) {
    return new Person(this.name, node?.address ?? this.node, this.peopleFolder)
  }

  get id() {
    return this.account.id
  }

  /** Opens the page. Creates the account if the device has none, or restores it from its recovery words. */
  async open(recoveryWords?: string, serverAddress = this.node) {
    this.start()
    const start = { dataDirectory: '', serverAddress }
    if (recoveryWords) this.#apply(await this.ask(core.restoreAccount, { ...start, recoveryWords }))
    else this.account = await this.ask(core.startAccount, { ...start, name: this.name })
  }

  /** Opens the page of a new device with a code from another device. */
  async link(code: string) {
    this.start()
    this.#apply(await this.ask(core.linkAccount, { dataDirectory: '', serverAddress: this.node, code }))
  }

  #apply({ account, warnings }: core.RestoreView) {
    this.account = account
    this.warnings = warnings
  }

  /** Starts the page core, without an account. */
  private start() {
    this.#store = new DeviceStore(this.folder)
    const table = hostOperations({ dataDirectory: this.folder, store: this.#store })
    const pageStaysOpen = new AbortController().signal
    this.#core = openCore({
      host: async (operation, args) => {
        const reply = await table.answer(operation.number, encode(operation.args, args), pageStaysOpen)
        return decodeReply({ result: operation.result, canFail: true }, reply)
      },
      version: '0',
      accountStored: this.#store.hasAccount,
      homeNode: this.node,
    })
    this.#core.listen(core.eventStream.number, (message) => {
      this.events.push(decode(text, message.subarray(1)))
    })
  }

  /** Closes the page at once. Whatever it was sending or storing is cut off. */
  close() {
    this.#core.end()
    this.#store.close()
  }

  async communities() {
    await this.ask(core.sync)
    const { communities = [] } = await this.ask(core.communitiesUpdate, { token: '' })
    return communities
  }

  async community(id: string) {
    return (await this.communities()).find(({ communityId }) => communityId === id)
  }

  readonly ask = async <A, R>(operation: Operation<A, R>, ...args: Args<A>): Promise<R> => {
    const bytes = encode(operation.args, (args[0] ?? {}) as A)
    const reply = await this.#core.call(operation.number, bytes)
    return decodeReply({ result: operation.result, canFail: true }, reply)
  }
}
