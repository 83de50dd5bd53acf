/** The dialog with a community's moderation log, newest entries first. */
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { whenTextFor } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { ListDialog } from '../parts/list_dialog'
import style from './log_dialog.module.css'
import { logText } from './log_text'

const pageSize = 100

/** "more" is the last row: its button loads earlier entries. */
type Row = core.ModLogEntryView | 'more'

/** Identifies an entry, since entries have no ids. */
const contentOf = (row: Row) => JSON.stringify(row)

/**
 * Keeps the loaded rows and the offset. `rows` loads the first page and resets the offset; `more`
 * appends the following pages to the same value.
 */
class LogDialogState extends FormState {
  readonly rows = new Fetched(async () => {
    this.#received = 0
    return this.#nextPage([])
  }, tr.loadFailed)
  /** How many entries were loaded: the offset of the next page. New entries shift the pages, so some may come twice. */
  #received = 0

  constructor(private readonly communityId: string) {
    super()
  }

  override start() {
    this.rows.load()
  }

  /**
   * Replaces the rows only when the next page has arrived. If the request fails, the rows, the
   * button and the offset stay as they were, so the next click asks for the same page.
   */
  more() {
    return this.run(async () => {
      // Takes out the old "more" row, which would otherwise end up between two pages.
      const entries = (this.rows.value ?? []).filter((row) => row !== 'more')
      this.rows.value = await this.#nextPage(entries)
    })
  }

  /**
   * Returns the loaded rows, followed by the new entries and, if the log goes on, the "more" row.
   * `loaded` must come without that row.
   */
  async #nextPage(loaded: readonly Row[]): Promise<readonly Row[]> {
    const { communityId } = this
    const { entries, more } = await core.moderationLog({ communityId, offset: this.#received, pageSize })
    // Counts what the core sent, before repeated entries are dropped. With 100 entries loaded from
    // a log of 150 and one new entry since, offset 100 gives 51 entries, the first of them already
    // shown: 50 are added, and the offset becomes 151. Counting just the 50 would start the next
    // page one entry too early.
    this.#received += entries.length
    const shown = new Set(loaded.map(contentOf))
    return [...loaded, ...entries.filter((entry) => !shown.has(contentOf(entry))), ...(more ? (['more'] as const) : [])]
  }
}

const EntryRow = ({ entry }: { readonly entry: core.ModLogEntryView }) => {
  const l = useL()
  return (
    <div className={style.entry}>
      {logText(l, entry)}
      {entry.reason !== '' && <span className={dialog.note}>{l.timeoutReason(entry.reason)}</span>}
      <span className={dialog.note}>{whenTextFor(l, entry.at)}</span>
    </div>
  )
}

const MoreRow = observer(({ state }: { readonly state: LogDialogState }) => {
  const l = useL()
  return (
    <div className={style.more}>
      <BusyButton data-key="log-more" variant="outlined" busy={state.busy} onClick={() => state.more()}>
        {l.modLogLoadMore}
      </BusyButton>
    </div>
  )
})

const LogDialog = observer(({ community }: { readonly community: core.CommunityView }) => {
  const state = useViewState(() => new LogDialogState(community.communityId))
  const l = useL()
  return (
    <ListDialog
      title={l.modLogTitle}
      width={560}
      fetched={state.rows}
      empty={l.modLogEmpty}
      above={<p className={dialog.note}>{community.name}</p>}
      error={state.error}
    >
      {(row) => (row === 'more' ? <MoreRow key="more" state={state} /> : <EntryRow key={contentOf(row)} entry={row} />)}
    </ListDialog>
  )
})

export const showLogDialog = (community: core.CommunityView) => showDialog(() => <LogDialog community={community} />)
