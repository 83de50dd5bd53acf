/** What people change about themselves from the user bar: status, name and picture. */
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { Presence, presenceOf } from '../../background/presence'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { bindText } from '../../toolkit/bind'
import { runBusy } from '../../toolkit/busy'
import { showDialog, showNotice } from '../../toolkit/launchers'
import type { Point } from '../../toolkit/point'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { Pictures, pickImageBytes } from '../parts/pictures'
import { showStatusMenu } from '../people/presence_menu'
import { runChange } from './home_change'
import type { HomeScreenState } from './home_screen_state'

export const statusMenu = async (home: HomeScreenState, at: Point | Element) => {
  const set = (await quietly(core.statusOwn())) ?? 'online'
  if (home.ended) return
  const status = set === 'online' && presenceOf(home.me) === 'idle' ? 'idle' : set
  const choice = await showStatusMenu(at, { status, hasPicture: Pictures.hasAvatar(home.me) })
  switch (choice) {
    case undefined:
      return
    case 'name':
      return renameSelf(home)
    case 'picture':
      return changePicture(home)
    case 'nopicture':
      return removePicture(home)
    default:
      await attempt(() => core.setStatus({ status: choice }), tr.actionFailed)
      await Presence.refresh()
  }
}

const longestName = 40

class RenameDialogState extends ViewState {
  @observable accessor name: string
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  constructor(
    currentName: string,
    private readonly close: (name: string) => void,
  ) {
    super()
    this.name = currentName
  }

  async save() {
    const name = this.name.trim()
    if (name === '') {
      this.error = tr.displayNameMissing
      return
    }
    await runBusy(this, async () => {
      await core.setDisplayName({ name })
      this.close(name)
    })
  }
}

interface RenameDialogProps {
  readonly currentName: string
  readonly close: (name: string) => void
}

const RenameDialog = observer(({ currentName, close }: RenameDialogProps) => {
  const state = useViewState(() => new RenameDialogState(currentName, close))
  const l = useL()
  return (
    <AppDialog
      title={l.displayNameTitle}
      width={372}
      action={{ key: 'display-name-save', label: l.actionSave, run: () => state.save() }}
      busy={state.busy}
    >
      <TextField
        data-key="display-name"
        label={l.displayNameLabel}
        {...bindText(state, 'name')}
        error={state.error !== undefined}
        helperText={state.error ?? l.displayNameExplain}
        autoFocus
        autoComplete="off"
        slotProps={{ htmlInput: { maxLength: longestName } }}
      />
    </AppDialog>
  )
})

const renameSelf = async (home: HomeScreenState) => {
  const name = await showDialog<string>((close) => <RenameDialog currentName={home.myName} close={close} />)
  if (name === undefined || home.ended) return
  home.myName = name
  showNotice(tr.displayNameChanged)
  await home.data.reload()
}

const changePicture = async (home: HomeScreenState) => {
  const picture = await pickImageBytes()
  if (!picture) return
  showNotice(tr.ownPictureSaving)
  await runChange(
    home,
    async () => {
      await core.setAvatar({ picture })
      Pictures.forget({ account: home.me })
      return tr.ownPictureChanged
    },
    tr.ownPictureFailed,
  )
}

const removePicture = (home: HomeScreenState) =>
  runChange(
    home,
    async () => {
      await core.removeAvatar()
      Pictures.forget({ account: home.me })
      return tr.ownPictureRemoved
    },
    tr.ownPictureFailed,
  )

/** How others invite a person: their id and their home server. */
export const accountAddress = ({ id, serverAddress }: core.AccountView) =>
  `${id}::${serverAddress.replace(/^https:\/\//, '').replace(/\/$/, '')}`
