/** The dialog that sets a member's nickname, which is used in one community only. */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { LimitedField } from '../parts/limited_field'

/**
 * What the dialog needs to know about a member, so that callers don't have to pass a whole member
 * view.
 */
interface Nicknamed {
  readonly communityId: string
  readonly userId: string
  /** The name that is shown without a nickname. */
  readonly name: string
  readonly nickname: string
}

/**
 * Holds the text while it is edited. `run` from the form state wraps the saving, and its progress
 * is handed on to the dialog.
 */
class NicknameDialogState extends FormState {
  @observable accessor nick: string

  constructor(
    private readonly person: Nicknamed,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
    // The field starts with the present nickname, so saving without a change keeps it.
    this.nick = person.nickname
  }

  /** Saves the nickname. An empty one removes it. */
  save() {
    const { communityId, userId } = this.person
    return this.run(async () => {
      // Spaces at the ends are cut off, so a nickname of spaces only counts as empty and is
      // removed too.
      await core.setNickname({ communityId, userId, nickname: this.nick.trim() })
      this.close(true)
    }, tr.nicknameChangeFailed)
  }
}

interface NicknameDialogProps {
  readonly person: Nicknamed
  readonly close: (saved: boolean) => void
}

/**
 * The title and the field share one label. The help text gets the name that is shown without a
 * nickname, and the longest length comes from the core, so the limit isn't repeated here.
 */
const NicknameDialog = observer(({ person, close }: NicknameDialogProps) => {
  // Closing with true happens only after the core has accepted the nickname. If the request fails,
  // `close` isn't reached and the dialog stays with the typed text.
  const state = useViewState(() => new NicknameDialogState(person, close))
  const l = useL()
  const { busy } = state
  return (
    <AppDialog
      title={l.memberNickname}
      width={400}
      action={{ key: 'nickname-save', label: busy ? l.actionSaving : l.actionSave, run: () => state.save() }}
      {...state.progress}
    >
      <LimitedField
        data-key="nickname"
        label={l.memberNickname}
        {...bindText(state, 'nick')}
        helperText={l.nicknameExplain(person.name)}
        autoFocus
        longest={core.maxNickname()}
      />
    </AppDialog>
  )
})

/** Returns true if the nickname was saved. */
export const showNicknameDialog = (person: Nicknamed) =>
  showDialog<boolean>((close) => <NicknameDialog person={person} close={close} />, { floating: true })
