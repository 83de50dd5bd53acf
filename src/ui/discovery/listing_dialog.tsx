/** The dialog with a community's entry in the public directory, and its short link. */
import CopyIcon from '@mui/icons-material/ContentCopyRounded'
import InputAdornment from '@mui/material/InputAdornment'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { attempt } from '../../toolkit/attempt'
import { bindText } from '../../toolkit/bind'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { showDialog, showNotice, useMarkSaved, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { IconAction } from '../parts/icon_action'
import { LimitedField } from '../parts/limited_field'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import { LanguageField } from './language_field'
import style from './listing_dialog.module.css'
import { ListingDialogState } from './listing_dialog_state'

const longestName = 60
const longestDescription = 300
const longestLinkName = 32

const ShortLink = ({ link }: { readonly link: string }) => {
  const l = useL()
  const copy = async () => {
    if (await attempt(() => navigator.clipboard.writeText(link))) showNotice(tr.inviteLinkCopied)
  }
  return (
    <div className={style.link}>
      <span data-key="short-link">{link}</span>
      <IconAction data-key="short-link-copy" label={l.listingCopyLink} onClick={copy}>
        <CopyIcon sx={{ fontSize: 18 }} />
      </IconAction>
    </div>
  )
}

interface FieldsProps {
  readonly state: ListingDialogState
  readonly community: CommunityView
}

const Fields = observer(({ state, community: { communityId, serverAddress } }: FieldsProps) => {
  const l = useL()
  useStored(state, `listing:${communityId}`, ['listed', 'name', 'description', 'tags', 'language', 'linkName'])
  const { listed, shortLink } = state
  const disabled = !listed
  return (
    <>
      <p className={dialog.text}>{l.listingExplain}</p>
      <SwitchRow
        data-key="discovery-listed"
        title={l.listingShow}
        checked={listed}
        onChange={(listed) => {
          state.listed = listed
        }}
      />
      <LimitedField
        data-key="listing-name"
        label={l.listingNameLabel}
        {...bindText(state, 'name')}
        disabled={disabled}
        longest={longestName}
      />
      <LimitedField
        data-key="listing-description"
        label={l.listingDescriptionLabel}
        {...bindText(state, 'description')}
        disabled={disabled}
        multiline
        maxRows={3}
        longest={longestDescription}
      />
      <TextField
        data-key="listing-tags"
        label={l.listingTagsLabel}
        helperText={l.listingTagsHint}
        {...bindText(state, 'tags')}
        disabled={disabled}
        slotProps={{ htmlInput: { autoComplete: 'off' } }}
      />
      <LanguageField
        data-key="listing-language"
        none={l.listingLanguageNone}
        code={state.language}
        disabled={disabled}
        onChange={(code) => {
          state.language = code
        }}
      />
      <LimitedField
        data-key="listing-vanity"
        label={l.listingLinkLabel}
        helperText={l.listingLinkRule}
        value={state.linkName}
        disabled={disabled}
        onChange={({ target }) => state.typeLinkName(target.value)}
        longest={longestLinkName}
        slotProps={{
          inputLabel: { shrink: true },
          htmlInput: { autoCapitalize: 'none', spellCheck: false },
          input: {
            startAdornment: (
              <InputAdornment position="start" className={style.prefix}>
                <span className={style.host}>{new URL(serverAddress).host}</span>/join/
              </InputAdornment>
            ),
          },
        }}
      />
      {listed && shortLink !== undefined && <ShortLink link={shortLink} />}
      <p className={dialog.note}>{l.listingPublicNotice}</p>
      {state.savedText !== undefined && (
        <p role="status" ref={bringIntoView} className={style.saved}>
          {state.savedText}
        </p>
      )}
    </>
  )
})

const ListingDialog = observer(({ community }: { readonly community: CommunityView }) => {
  const state = useViewState(() => new ListingDialogState(community))
  const l = useL()
  const markSaved = useMarkSaved()
  const { busy, hasDirectory } = state
  const run = async () => {
    if (await state.save()) markSaved()
  }
  const save = { key: 'listing-save', label: busy ? l.actionSaving : l.actionSave, run }
  return (
    <AppDialog
      title={l.discoveryTitle}
      width={480}
      action={hasDirectory.value ? save : undefined}
      closeLabel={l.actionClose}
      {...state.progress}
    >
      <WhenFetched fetched={hasDirectory}>
        {(hasDirectory) =>
          hasDirectory ? (
            <Fields state={state} community={community} />
          ) : (
            <p className={dialog.text}>{l.listingNoDirectory}</p>
          )
        }
      </WhenFetched>
    </AppDialog>
  )
})

export const showListingDialog = (community: CommunityView) => showDialog(() => <ListingDialog community={community} />)
