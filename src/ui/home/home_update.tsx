/**
 * Tells the person about a newer version and where to get it: first in a dialog, then in a strip above everything. Also reloads
 * the page if the program was updated while the page was open.
 */
import UpdateIcon from '@mui/icons-material/SystemUpdateAltRounded'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { environmentValue } from '../../platform/start_data'
import { isAnythingOpen, showDialog } from '../../toolkit/launchers'
import { FormattedText } from '../messages/formatted_text'
import { AppDialog } from '../parts/app_dialog'
import { confirm } from '../parts/confirmation'
import { Strip } from '../parts/strip'
import { HomePart } from './home_part'
import type { HomeScreenState } from './home_screen_state'

const firstCheckAfterMs = 15_000
const checkEveryMs = 4 * 3_600_000

/** A page that was opened more recently asks before it reloads. Otherwise it would reload forever if a file is missing for good. */
const minPageAgeMs = 30_000

export class HomeUpdates extends HomePart {
  @observableRef accessor available: core.UpdateView | undefined = undefined
  #asking = false

  override start() {
    this.listen(window, 'vite:preloadError', ({ payload }) => {
      // the code that needed the file shows this as its error
      payload.message = tr.updateRestart
      this.#reloadPage()
    })
    if (environmentValue('VELWYN_NO_UPDATES') !== undefined) return
    this.after(firstCheckAfterMs, () => this.#check())
    this.every(checkEveryMs, () => this.#check())
  }

  /**
   * Reloads the page: after an update, files that it hasn't loaded yet no longer exist. Asks first if that could lose anything.
   */
  async #reloadPage() {
    if (this.#asking) return
    this.#asking = true
    const question = { title: tr.updateRestart, explanation: tr.updatedWhileOpen, yes: tr.updateRestartNow }
    const isSure = this.#canReloadSafely || (await confirm(question))
    this.#asking = false
    if (isSure) location.reload()
  }

  get #canReloadSafely() {
    const { calls, composer, games, outbox, voice, voiceNotes } = this.home
    const isTalking = voice.status !== undefined || calls.outgoing !== undefined || voiceNotes.recorder.mode !== 'idle'
    const isPlaying = games.shownTable !== undefined || games.unsavedDocuments.size > 0
    // a message that is being edited isn't in any draft
    const isWriting = composer.hasUnsent || [...document.querySelectorAll('textarea')].some(({ value }) => value !== '')
    const isBusy = isTalking || isPlaying || isWriting || outbox.outgoing.length > 0 || isAnythingOpen()
    return !isBusy && performance.now() > minPageAgeMs
  }

  async #check() {
    const shownVersion = this.available?.version
    const update = await quietly(core.checkUpdate())
    if (!update || this.ended) return
    this.available = update
    if (update.version !== shownVersion) showUpdateDialog(update)
  }
}

export const UpdateStrip = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { available } = home.updates
  if (!available) return null
  const { version, downloadPlace } = available
  return (
    <Strip icon={<UpdateIcon fontSize="small" />}>
      <FormattedText text={l.updateAvailableDetail({ version, detail: downloadPlace })} />
    </Strip>
  )
})

const UpdateDialog = ({ update }: { readonly update: core.UpdateView }) => {
  const l = useL()
  return (
    <AppDialog title={l.updateAvailable(update.version)} width={460} focusButton>
      <FormattedText text={update.notes} />
      <FormattedText text={l.updateGetAt(update.downloadPlace)} />
    </AppDialog>
  )
}

const showUpdateDialog = (update: core.UpdateView) => showDialog(() => <UpdateDialog update={update} />)
