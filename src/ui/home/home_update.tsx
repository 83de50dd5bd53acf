/** Tells of a newer version and where to get it: once in a dialog, from then on in a strip above everything. */
import UpdateIcon from '@mui/icons-material/SystemUpdateAltRounded'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { environmentValue } from '../../platform/start_data'
import { showDialog } from '../../toolkit/launchers'
import { FormattedText } from '../message/formatted_text'
import { AppDialog } from '../parts/app_dialog'
import type { HomeScreenState } from './home_screen_state'
import style from './home_update.module.css'

const firstCheckAfter = 15_000
const checkEvery = 4 * 3_600_000

export const watchForUpdates = (home: HomeScreenState) => {
  if (environmentValue('VELWYN_NO_UPDATES') !== undefined) return
  const check = async () => {
    const known = home.update?.version
    const update = await quietly(core.checkUpdate())
    if (!update || home.ended) return
    home.update = update
    if (update.version !== known) showUpdateDialog(update)
  }
  home.after(firstCheckAfter, check)
  home.every(checkEvery, check)
}

interface UpdateProps {
  readonly update: core.UpdateView
}

export const UpdateStrip = ({ update: { version, downloadPlace } }: UpdateProps) => {
  const l = useL()
  return (
    <div role="status" className={style.strip}>
      <UpdateIcon fontSize="small" />
      <FormattedText text={l.updateAvailableDetail({ version, detail: downloadPlace })} ownId="" />
    </div>
  )
}

const UpdateDialog = ({ update }: UpdateProps) => {
  const l = useL()
  return (
    <AppDialog title={l.updateAvailable(update.version)} width={460} focusButton>
      <FormattedText text={update.notes} ownId="" />
      <FormattedText text={l.updateGetAt(update.downloadPlace)} ownId="" />
    </AppDialog>
  )
}

const showUpdateDialog = (update: core.UpdateView) => showDialog(() => <UpdateDialog update={update} />)
