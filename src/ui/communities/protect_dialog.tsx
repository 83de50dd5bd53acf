/** The dialog with a community's protection: its managers limit new members and spam, its owner filters words and links. */
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Radio from '@mui/material/Radio'
import RadioGroup from '@mui/material/RadioGroup'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { observer } from 'mobx-react-lite'
import type { CommunityView, FiltersView, ProtectionView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { choicesIncluding } from '../parts/choices_including'
import { SwitchRow } from '../parts/switch_row'
import { WhenFetched } from '../parts/when_fetched'
import style from './protect_dialog.module.css'
import { ProtectState } from './protect_state'

/**
 * The data-key and label travel in the rest object to the text field, while the other four drive
 * the menu.
 */
interface NumberChoiceProps {
  readonly 'data-key': string
  readonly label: string
  readonly value: number
  readonly usual: readonly number[]
  /**
   * Turns a number into the text of its menu item, so 0 can read as off while onChange still gets
   * the number.
   */
  readonly name: (value: number) => string
  readonly onChange: (value: number) => void
}

/** Offers the usual numbers and the present one. */
const NumberChoice = ({ value, usual, name, onChange, ...field }: NumberChoiceProps) => (
  <TextField select fullWidth value={value} onChange={({ target }) => onChange(Number(target.value))} {...field}>
    {choicesIncluding(usual, value).map((choice) => (
      <MenuItem key={choice} value={choice}>
        {name(choice)}
      </MenuItem>
    ))}
  </TextField>
)

/**
 * Serves as the longest usual choice of joinWait and as the divisor in namesOf, so both have to
 * count in minutes.
 */
const minutesADay = 1440

/**
 * Texts for the numbers in the menus, in the language of l. Zero reads as off in all three, so the
 * 0 in a list of choices is how a limit is switched off.
 */
const namesOf = (l: L) => ({
  count: (count: number) => (count === 0 ? l.stateOff : String(count)),
  days: (days: number) => (days === 0 ? l.stateOff : l.durationDays(days)),
  // Zero is tested first because 0 % 1440 is also 0 and would otherwise be named as zero days.
  // Multiples of a day are named in days, so 1440 gives 1 day and 2880 gives 2; 60 and 1500 leave
  // a remainder and stay minutes.
  minutes: (minutes: number) => {
    if (minutes === 0) return l.stateOff
    return minutes % minutesADay === 0 ? l.durationDays(minutes / minutesADay) : l.unitMinutes(minutes)
  },
})

/**
 * Both tabs work on the same ProtectState. Each adds its loaded object as a prop of its own, so
 * inside a tab that object can't be undefined.
 */
interface SectionProps {
  readonly state: ProtectState
}

/** The names of the settings that are numbers. */
type NumberSetting = { [K in keyof ProtectionView]: ProtectionView[K] extends number ? K : never }[keyof ProtectionView]

/**
 * The controls keep no values of their own: they show what is in protection and report a change
 * through changeProtection, which replaces the whole object. Sections observes it and passes the
 * new one down. Nothing reaches the server until the dialog is saved.
 */
const Raids = observer(({ state, protection }: SectionProps & { readonly protection: ProtectionView }) => {
  const l = useL()
  const names = namesOf(l)
  // One key picks the value shown, the setting changed and the data-key: choosing 10 for joinWait
  // calls changeProtection({ joinWait: 10 }). NumberSetting keeps out keys such as raid, whose
  // values aren't numbers. This is called as a function and not used as a component, because a
  // component type made anew in each render would make React mount the field again and lose its
  // focus.
  const number = (key: NumberSetting, label: string, usual: readonly number[], name: (value: number) => string) => (
    <NumberChoice
      data-key={key}
      {...{ label, usual, name }}
      value={protection[key]}
      onChange={(value) => state.changeProtection({ [key]: value })}
    />
  )
  return (
    <>
      <div className={`${style.raid} ${protection.raid ? style.on : ''}`}>
        <SwitchRow
          data-key="raid-mode"
          title={l.raidModeTitle}
          note={l.raidModeExplain}
          checked={protection.raid}
          onChange={(raid) => state.changeProtection({ raid })}
        />
      </div>
      <SwitchRow
        data-key="pause-invites"
        title={l.protectionPauseInvites}
        note={l.protectionPauseInvitesExplain}
        checked={protection.paused}
        onChange={(paused) => state.changeProtection({ paused })}
      />
      {number('joinWait', l.protectionNewMemberWait, [0, 5, 10, 30, 60, minutesADay], names.minutes)}
      {number('accountDays', l.protectionAccountAge, [0, 1, 3, 7, 30], names.days)}
      <p className={dialog.note}>{l.protectionAccountAgeExplain}</p>
      {number('perMinute', l.protectionMessagesPerMinute, [0, 5, 10, 20, 30], names.count)}
      {number('mentionsPerMessage', l.protectionMentionsPerMessage, [0, 3, 5, 10], names.count)}
      {number('mentionsPerMinute', l.protectionMentionsPerMinute, [0, 5, 10, 20], names.count)}
      <p className={dialog.note}>{l.protectionMentionsExplain}</p>
      {number('alertJoins', l.raidAlertCount, [0, 5, 10, 20, 50], names.count)}
      {number('alertMinutes', l.raidAlertWithin, [1, 5, 10, 30], names.minutes)}
      <p className={dialog.note}>{l.protectionManagersExempt}</p>
    </>
  )
})

interface ChoiceProps {
  /**
   * Has to be a value that the surrounding RadioGroup can have, or the button is never marked. It
   * also ends the data-key, as in filter-hide, so it has to differ from the choices of the other
   * group too.
   */
  readonly value: string
  readonly label: string
  readonly onChoose: () => void
}

/**
 * The button takes its mark from the RadioGroup, which compares values. The groups have no
 * handler: the button calls onChoose, the state changes, and the group's new value moves the mark.
 */
const Choice = ({ value, label, onChoose }: ChoiceProps) => (
  <FormControlLabel data-key={`filter-${value}`} value={value} label={label} control={<Radio onChange={onChoose} />} />
)

/**
 * The words are bound to state.words as typed text and become a list only in save, so half-typed
 * lines and blank ones don't disturb the field. The other controls change the filters object.
 */
const Filters = observer(({ state, filters }: SectionProps & { readonly filters: FiltersView }) => {
  const l = useL()
  // People who can't edit get a note instead of the fields, and save leaves the filters out for
  // them as well. useL comes before this return because React needs the same hooks in each render.
  if (!filters.canEdit) {
    return (
      <p data-key="filters-owner-only" className={dialog.text}>
        {l.filterOwnerOnly}
      </p>
    )
  }
  // The field for linkDays is there only while links is 'members'. It shows at least 1, the
  // minimum that chooseLinks also sets: 0 appears as 1, and 7 stays 7.
  const { hide, links, linkDays, blockInvites } = filters
  return (
    <fieldset className={style.filters}>
      <p className={dialog.text}>{l.filterExplain}</p>
      <TextField
        data-key="filter-words"
        label={l.filterWordsLabel}
        placeholder={l.filterWordsHint}
        helperText={l.filterWordsHint}
        multiline
        minRows={3}
        maxRows={8}
        {...bindText(state, 'words')}
      />
      <h3 className={dialog.heading}>{l.filterActionTitle}</h3>
      <RadioGroup aria-label={l.filterActionTitle} value={hide ? 'hide' : 'block'}>
        <Choice value="block" label={l.filterActionBlock} onChoose={() => state.changeFilters({ hide: false })} />
        <Choice value="hide" label={l.filterActionHide} onChoose={() => state.changeFilters({ hide: true })} />
      </RadioGroup>
      <h3 className={dialog.heading}>{l.filterLinksTitle}</h3>
      <RadioGroup aria-label={l.filterLinksTitle} value={links}>
        <Choice value="all" label={l.filterLinksAnyone} onChoose={() => state.chooseLinks('all')} />
        <Choice value="members" label={l.filterLinksLongMembers} onChoose={() => state.chooseLinks('members')} />
        {links === 'members' && (
          <div className={style.days}>
            <NumberChoice
              data-key="link-days"
              label={l.filterMemberForAtLeast}
              value={Math.max(1, linkDays)}
              usual={[1, 3, 7, 14, 30]}
              name={namesOf(l).days}
              onChange={(linkDays) => state.changeFilters({ linkDays })}
            />
          </div>
        )}
        <Choice value="none" label={l.filterNoLinks} onChoose={() => state.chooseLinks('none')} />
      </RadioGroup>
      <SwitchRow
        data-key="block-invites"
        title={l.filterBlockInvites}
        note={l.filterOwnInvitesWork}
        checked={blockInvites}
        onChange={(blockInvites) => state.changeFilters({ blockInvites })}
      />
    </fieldset>
  )
})

/**
 * Only the chosen section is mounted. Edits in the other one survive a switch because they are in
 * the state and not in the components.
 */
const Sections = observer(({ state }: SectionProps) => {
  // here and not in the dialog, because the saved words have to be loaded first
  useStored(state, `filters:${state.communityId}`, ['words'])
  // The checks below on protection and filters also narrow their types, since both are undefined
  // before the load.
  const { section, protection, filters } = state
  return (
    <>
      {section === 'raids' && protection && <Raids state={state} protection={protection} />}
      {section === 'filters' && filters && <Filters state={state} filters={filters} />}
    </>
  )
})

interface ProtectDialogProps {
  readonly community: CommunityView
  /**
   * Gets true if the save sent something and false if nothing had changed.
   */
  readonly close: (saved: boolean) => void
}

const ProtectDialog = observer(({ community: { communityId, name }, close }: ProtectDialogProps) => {
  const state = useViewState(() => new ProtectState(communityId, close))
  const l = useL()
  // The loader sets protection only after both requests succeed, so saving is disabled while they
  // run and after one has failed.
  const { protection, section } = state
  return (
    <AppDialog
      title={l.protectionTitle}
      width={520}
      height={560}
      action={{ key: 'protect-save', label: l.actionSave, run: () => state.save(), disabled: !protection }}
      {...state.progress}
    >
      <p className={dialog.note}>{name}</p>
      <ToggleButtonGroup
        exclusive
        fullWidth
        size="small"
        aria-label={l.protectionTitle}
        value={section}
        onChange={(_event, chosen: ProtectState['section'] | null) => {
          // An exclusive group reports null when the button already chosen is pressed again.
          // Ignoring that keeps one section open.
          if (chosen) state.section = chosen
        }}
      >
        <ToggleButton value="raids">{l.protectionTabRaids}</ToggleButton>
        <ToggleButton value="filters">{l.protectionTabFilters}</ToggleButton>
      </ToggleButtonGroup>
      <WhenFetched fetched={state.saved}>{() => <Sections state={state} />}</WhenFetched>
    </AppDialog>
  )
})

/** Returns true if settings were changed. */
export const showProtectDialog = async (community: CommunityView) =>
  (await showDialog<boolean>((close) => <ProtectDialog community={community} close={close} />)) === true
