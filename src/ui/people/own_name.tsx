/** The person's own name, and the dialog that changes it. */
import EditIcon from '@mui/icons-material/EditRounded'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, showNotice } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { HomePart } from '../home/home_part'
import type { HomeScreenState } from '../home/home_screen_state'
import { AppDialog } from '../parts/app_dialog'
import { LimitedField } from '../parts/limited_field'

const longestName = 40

class RenameDialogState extends FormState {
  @observable accessor name: string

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
    await this.run(async () => {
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
      {...state.progress}
    >
      <LimitedField
        data-key="display-name"
        label={l.displayNameLabel}
        {...bindText(state, 'name')}
        helperText={l.displayNameExplain}
        autoFocus
        longest={longestName}
      />
    </AppDialog>
  )
})

/** Keeps the person's name up to date, also if another device changes it. */
export class OwnName extends HomePart {
  /** Newer than the name in `home.props`, which is that of the start. */
  @observable private accessor newest: string | undefined = undefined

  override start() {
    this.#refresh()
    this.own(onCoreEvent('profile', () => this.#refresh()))
  }

  async #refresh() {
    const profile = await quietly(core.profile({ userId: this.home.me }))
    if (profile?.name) this.newest = profile.name
  }

  get shown() {
    return this.newest ?? this.home.props.account.name
  }

  async change() {
    const name = await showDialog<string>((close) => <RenameDialog currentName={this.shown} close={close} />, {
      floating: true,
    })
    if (name === undefined || this.ended) return
    this.newest = name
    showNotice(tr.displayNameChanged)
    await this.home.data.reload()
  }
}

export const renameAction = (home: HomeScreenState): Action => ({
  key: 'name',
  label: tr.displayNameChange,
  icon: <EditIcon />,
  run: () => home.ownName.change(),
})
