/** The dialog that shows how much storage a community's files use, and what happens when it is full. */
import LinearProgress from '@mui/material/LinearProgress'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type { CommunityStorageView, CommunityView } from '../../core_bridge/core'
import { formatByteSize } from '../../l10n/byte_size'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import style from './storage_dialog.module.css'
import { StorageDialogState } from './storage_dialog_state'

/**
 * The dialog needs just these two fields, so callers don't have to have a whole CommunityView.
 */
type NamedCommunity = Pick<CommunityView, 'communityId' | 'name'>

interface StorageDialogProps extends NamedCommunity {
  readonly close: (saved: boolean) => void
}

/**
 * The bar changes colour only above this share: 90 of 100 bytes is still primary, 91 is a warning.
 */
const nearlyFull = 0.9

const Usage = ({ storage }: { readonly storage: CommunityStorageView }) => {
  const l = useL()
  const { usedBytes, limitBytes } = storage
  // A limit of 0 counts as unused, which avoids a division by zero. More than the limit counts as
  // full: 120 of 100 bytes gives 1, so the bar and its label stop at 100 percent.
  const usage = limitBytes === 0 ? 0 : Math.min(1, usedBytes / limitBytes)
  return (
    <div className={style.usage}>
      <div className={style.used}>
        {l.communityStorageUsed({ used: formatByteSize(l, usedBytes), total: formatByteSize(l, limitBytes) })}
      </div>
      <LinearProgress
        className={style.bar}
        variant="determinate"
        color={usage > nearlyFull ? 'warning' : 'primary'}
        value={usage * 100}
        aria-label={l.communityStorageUsedPercent(Math.round(usage * 100))}
      />
    </div>
  )
}

interface SettingsProps {
  readonly state: StorageDialogState
  readonly storage: CommunityStorageView
}

/**
 * The controls edit the state's oldestFirst and keepDays, while storage only tells whether editing
 * is allowed. People who can't edit see the same values in disabled controls, with a note.
 */
const Settings = observer(({ state, storage }: SettingsProps) => {
  const l = useL()
  const { canEdit } = storage
  return (
    <>
      <SwitchRow
        data-key="storage-oldest-first"
        title={l.communityStorageMakeRoom}
        note={l.communityStorageMakeRoomExplain}
        checked={state.oldestFirst}
        disabled={!canEdit}
        onChange={(oldestFirst) => {
          state.oldestFirst = oldestFirst
        }}
      />
      <TextField
        select
        data-key="storage-keep-days"
        label={l.communityStorageDeleteAfter}
        value={state.keepDays}
        disabled={!canEdit}
        onChange={({ target }) => {
          // Has to be a number, because the state compares it with the stored days by !==; the
          // text '90' would count as a change from 90.
          state.keepDays = Number(target.value)
        }}
      >
        {state.keepChoices.map((days) => (
          <MenuItem key={days} value={days}>
            {days === 0 ? l.communityStorageNever : l.communityStorageDays(days)}
          </MenuItem>
        ))}
      </TextField>
      {!canEdit && <p className={dialog.note}>{l.communityStorageOwnerOnly}</p>}
    </>
  )
})

/**
 * The state loads the storage and fills the editable values from it. WhenFetched then shows either
 * the explanation for 'unknown' or the usage and settings, and a successful save closes the dialog
 * with true.
 */
const StorageDialog = observer(({ communityId, name, close }: StorageDialogProps) => {
  const state = useViewState(() => new StorageDialogState(communityId, close))
  const l = useL()
  // stored is undefined during the load, after a failed one and for 'unknown', so the save action
  // is missing then, as it is for people who can't edit.
  const { stored, busy } = state
  return (
    <AppDialog
      title={l.storageTitle}
      width={480}
      action={
        stored?.canEdit
          ? {
              key: 'storage-save',
              label: busy ? l.actionSaving : l.actionSave,
              // Enabled only while an editable value differs from the stored one, so an unchanged
              // form can't be sent.
              run: () => state.save(),
              disabled: !state.changed,
            }
          : undefined
      }
      {...state.progress}
    >
      <p className={style.name}>{name}</p>
      <WhenFetched fetched={state.storage}>
        {(storage) =>
          storage === 'unknown' ? (
            <p className={dialog.text}>{l.communityStorageOldServer}</p>
          ) : (
            <>
              <p className={dialog.text}>{l.communityStorageExplain}</p>
              <Usage storage={storage} />
              <Settings state={state} storage={storage} />
            </>
          )
        }
      </WhenFetched>
    </AppDialog>
  )
})

/** Returns true if the settings were changed. */
export const showStorageDialog = (community: NamedCommunity) =>
  showDialog<boolean>((close) => <StorageDialog {...community} close={close} />)
