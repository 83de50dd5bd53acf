/** The settings for storage on this device: how much is used, limits, and a button to clear the cache. */
import ClearIcon from '@mui/icons-material/CleaningServicesOutlined'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { observer } from 'mobx-react-lite'
import type { StorageView } from '../../core_bridge/core'
import { formatByteSize } from '../../l10n/byte_size'
import { useL } from '../../l10n/use_l'
import { useViewState } from '../../toolkit/view_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { choicesIncluding } from '../parts/choices_including'
import { Failure } from '../parts/failure'
import { WhenFetched } from '../parts/when_fetched'
import { SettingsCard, SettingsHeading, SettingsRow, SettingsView } from './settings_parts'
import { StorageSettingsState } from './storage_settings_state'

/**
 * Shows how much space is used, and lets people change two limits or clear the cache. The fetched
 * storage goes down to StoredData; a chosen limit comes back up from LimitRow and is passed to the
 * state together with the other limit. Used space arrives in bytes but limits in MiB, so limits
 * are multiplied by this factor before they are formatted.
 */
const mebibyte = 1024 * 1024

interface LimitRowProps {
  readonly label: string
  /** In MiB, like `usual`. */
  readonly limit: number
  readonly usual: readonly number[]
  readonly onChange: (limit: number) => void
}

/**
 * The present limit is offered even if it isn't a usual one, as otherwise no button would be
 * marked. With a limit of 750 and the usual 250, 500, 1024 and 2048, there is also a button for
 * 750, formatted from 786,432,000 bytes. Pressing the marked button again makes the exclusive
 * group report null, which is ignored, so a limit can be replaced but not unset.
 */
const LimitRow = ({ label, limit, usual, onChange }: LimitRowProps) => {
  const l = useL()
  return (
    <SettingsRow>
      {label}
      <ToggleButtonGroup
        exclusive
        size="small"
        aria-label={`${l.storageLimitLabel}, ${label}`}
        value={limit}
        onChange={(_event, chosen: number | null) => chosen !== null && onChange(chosen)}
      >
        {choicesIncluding(usual, limit).map((choice) => (
          <ToggleButton key={choice} value={choice}>
            {formatByteSize(l, choice * mebibyte)}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
    </SettingsRow>
  )
}

interface StoredDataProps {
  readonly state: StorageSettingsState
  readonly storage: StorageView
}

/**
 * state.limit() takes both limits, so each row adds the other's present value to its own choice.
 * Choosing 250 for GIFs while pictures are at 750 passes on 750 and 250.
 */
const StoredData = observer(({ state, storage }: StoredDataProps) => {
  const l = useL()
  const { pictureLimitMib, gifLimitMib } = storage
  // `as const` keeps the pairs as tuples, so that `label` and `bytes` have their own types below.
  // The labels also serve as React keys and must therefore differ.
  const sizes = [
    [l.soundsSectionMessages, storage.messageBytes],
    [l.picturesInMessages, storage.pictureBytes],
    [l.storageFilesInMessages, storage.fileBytes],
    [l.mediaGifsAndStickers, storage.gifBytes],
    [l.storageProfilePictures, storage.avatarBytes],
  ] as const
  return (
    <>
      <SettingsHeading>{l.storageSpaceUsed}</SettingsHeading>
      <SettingsCard>
        {sizes.map(([label, bytes]) => (
          <SettingsRow key={label}>
            {label}
            <span>{formatByteSize(l, bytes)}</span>
          </SettingsRow>
        ))}
      </SettingsCard>
      <SettingsHeading>{l.storageLimitLabel}</SettingsHeading>
      <SettingsCard>
        <LimitRow
          label={l.picturesInMessages}
          limit={pictureLimitMib}
          usual={[250, 500, 1024, 2048]}
          onChange={(chosen) => state.limit({ pictureLimitMib: chosen, gifLimitMib })}
        />
        <LimitRow
          label={l.mediaGifsAndStickers}
          limit={gifLimitMib}
          usual={[50, 100, 250, 500]}
          onChange={(chosen) => state.limit({ pictureLimitMib, gifLimitMib: chosen })}
        />
      </SettingsCard>
      <p className={dialog.note}>
        {l.storageLimitExplain} {l.storageFilesShareLimit}
      </p>
      <BusyButton
        data-key="storage-clear"
        variant="outlined"
        startIcon={<ClearIcon />}
        sx={{ alignSelf: 'start' }}
        busy={state.busy}
        onClick={() => state.clear()}
      >
        {l.storageCacheClear}
      </BusyButton>
      <Failure text={state.error} />
    </>
  )
})

/**
 * StoredData needs both the state, for its actions, `busy` and `error`, and the fetched figures.
 * As it is drawn inside WhenFetched, the limits and the clear button depend on the figures being
 * there, while the introduction doesn't.
 */
const StorageSettings = observer(() => {
  const state = useViewState(() => new StorageSettingsState())
  return (
    <SettingsView>
      <p className={dialog.text}>{useL().storageIntro}</p>
      <WhenFetched fetched={state.storage}>{(storage) => <StoredData state={state} storage={storage} />}</WhenFetched>
    </SettingsView>
  )
})

export default StorageSettings
