/** Tells of a newer version and where to get it: once in a dialog, from then on in a strip above everything. */
import UpdateIcon from '@mui/icons-material/SystemUpdateAltRounded'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { environmentValue } from '../../platform/start_data'
import { showDialog } from '../../toolkit/launchers'
import { FormattedText } from '../message/formatted_text'
import { AppDialog } from '../parts/app_dialog'
import { HomePart } from './home_part'
import type { HomeScreenState } from './home_screen_state'
import style from './home_update.module.css'

const firstCheckAfter = 15_000
const checkEvery = 4 * 3_600_000

export class HomeUpdates extends HomePart {
  @observableRef accessor available: core.UpdateView | undefined = undefined

  override start() {
    if (environmentValue('VELWYN_NO_UPDATES') !== undefined) return
    this.after(firstCheckAfter, () => this.#check())
    this.every(checkEvery, () => this.#check())
  }

  async #check() {
    const known = this.available?.version
    const update = await quietly(core.checkUpdate())
    if (!update || this.ended) return
    this.available = update
    if (update.version !== known) showUpdateDialog(update)
  }
}

export const UpdateStrip = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { available } = home.updates
  if (!available) return null
  const { version, downloadPlace } = available
  return (
    <div role="status" className={style.strip}>
      <UpdateIcon fontSize="small" />
      <FormattedText text={l.updateAvailableDetail({ version, detail: downloadPlace })} ownId="" />
    </div>
  )
})

const UpdateDialog = ({ update }: { readonly update: core.UpdateView }) => {
  const l = useL()
  return (
    <AppDialog title={l.updateAvailable(update.version)} width={460} focusButton>
      <FormattedText text={update.notes} ownId="" />
      <FormattedText text={l.updateGetAt(update.downloadPlace)} ownId="" />
    </AppDialog>
  )
}

const showUpdateDialog = (update: core.UpdateView) => showDialog(() => <UpdateDialog update={update} />)
