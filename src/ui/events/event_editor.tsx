/** The dialog that creates or edits an event: title, place, times and picture. */
import RemoveIcon from '@mui/icons-material/CloseRounded'
import PictureIcon from '@mui/icons-material/ImageOutlined'
import ClockIcon from '@mui/icons-material/ScheduleRounded'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { AdapterDayjs } from '@mui/x-date-pickers/AdapterDayjs'
import { DateTimePicker } from '@mui/x-date-pickers/DateTimePicker'
import { LocalizationProvider } from '@mui/x-date-pickers/LocalizationProvider'
import dayjs from 'dayjs'
import { observer } from 'mobx-react-lite'
import type { EventItemView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { BusyButton } from '../parts/busy_button'
import { Choices } from '../parts/choices'
import { IconAction } from '../parts/icon_action'
import { LimitedField } from '../parts/limited_field'
import { dateLocaleOf } from './date_locale'
import style from './event_editor.module.css'
import { type EventCommunity, EventEditorState } from './event_editor_state'

/**
 * Draws the form for an event and opens it as a dialog. The component keeps no values itself: it
 * creates an `EventEditorState`, binds the fields to it and sends clicks to its methods, and being
 * an observer it is redrawn when that state changes. The state also decides whether saving is
 * possible, and closes the dialog with true once the core has saved the event. Times travel as
 * milliseconds and become `dayjs` objects only inside the time field.
 */
const longestTitle = 100
/** Of the description, and of the place. */
const longestText = 1000

/** The calendar with lists of hours and minutes beside it. In smaller windows one follows the other. */
const fitsCalendarAndTime = '(pointer: fine) and (min-width: 560px)'

/** Nodes refuse events that start later. */
const mostDaysAhead = 365

/**
 * Times are in milliseconds since 1970, and undefined stands for a field that is empty or
 * incomplete.
 */
interface TimeFieldProps {
  readonly dataKey: string
  readonly label: string
  readonly value: number | undefined
  /** The event's saved time. It can always be chosen, even if it is outside of the usual range. */
  readonly saved: number | undefined
  /**
   * Called with undefined as long as the input isn't a valid date, so that a half-typed time can't
   * be saved as if it were the earlier one.
   */
  readonly onChange: (value: number | undefined) => void
}

/**
 * Passes null instead of undefined to the picker, because undefined would make it keep a value of
 * its own rather than follow the state. The saved time can only widen the range: for an event that
 * began yesterday at 18:00, the earliest choice is yesterday at 18:00 instead of today's midnight.
 */
const TimeField = ({ dataKey, label, value, saved, onChange }: TimeFieldProps) => {
  // The start of the day rather than the present moment, so that an event which began earlier
  // today can still be entered.
  const today = dayjs().startOf('day')
  // Counted from now, including the time of day. A saved time beyond it becomes the limit instead.
  const furthest = dayjs().add(mostDaysAhead, 'day')
  return (
    <div data-key={dataKey} className={style.time}>
      <DateTimePicker
        label={label}
        value={value === undefined ? null : dayjs(value)}
        minDateTime={saved !== undefined && today.isAfter(saved) ? dayjs(saved) : today}
        maxDateTime={saved !== undefined && furthest.isBefore(saved) ? dayjs(saved) : furthest}
        desktopModeMediaQuery={fitsCalendarAndTime}
        onChange={(chosen) => onChange(chosen?.isValid() ? chosen.valueOf() : undefined)}
        slotProps={{ textField: { fullWidth: true } }}
      />
    </div>
  )
}

/**
 * Without an `event` the dialog creates a new one. This decides the title, the button's text and
 * whether the title field gets the focus.
 */
interface EventEditorProps {
  readonly community: EventCommunity
  readonly event: EventItemView | undefined
  readonly close: (saved: boolean) => void
}

/**
 * Names of properties of `EventEditorState`, so renaming one there means renaming it here. The
 * picture and the mark that it was removed aren't in the list.
 */
const storedFields = ['title', 'description', 'place', 'inVoice', 'channelId', 'startsAt', 'endsAt', 'hasEnd'] as const

const EventEditor = observer(({ community, event, close }: EventEditorProps) => {
  // The constructor fills in the event's values, or the defaults for a new one, before `useStored`
  // gets the state.
  const state = useViewState(() => new EventEditorState(community, event, close))
  const l = useL()
  // The key contains the event's id, so that input for one event doesn't end up in another. For a
  // new event the part after the slash is empty, which gives one key per community.
  useStored(state, `event:${community.communityId}/${event?.id ?? ''}`, storedFields)
  // These are read while drawing, which is what makes the observer follow them.
  const { inVoice, startsAt, endsAt, hasEnd, hasCover, busy } = state
  const { channels } = community
  // Returns the handler for a choice instead of acting at once. Only the flag changes: the typed
  // place and the selected channel both stay in the state, so switching back shows them again.
  // Saving sends just the one that fits the flag.
  const setInVoice = (inVoice: boolean) => () => {
    state.inVoice = inVoice
  }
  // Without voice channels there is nothing to choose between, so the choices are left out, and
  // the state starts with `inVoice` false, which shows the field for the place. Both time fields
  // have to be inside the `LocalizationProvider`, from which the pickers take their date library,
  // format and texts.
  return (
    <AppDialog
      title={event ? l.eventEdit : l.eventNew}
      width={520}
      action={{
        key: 'event-save',
        label: event ? l.actionSave : l.eventCreate,
        // The button is enabled only when the title, the place or channel, the start and, if there
        // is one, the end are filled in.
        run: () => state.save(),
        disabled: !state.isComplete,
      }}
      {...state.progress}
    >
      <LimitedField
        data-key="event-title"
        label={l.eventTitleLabel}
        {...bindText(state, 'title')}
        autoFocus={!event}
        longest={longestTitle}
      />
      <LimitedField
        data-key="event-description"
        label={l.eventDescriptionLabel}
        {...bindText(state, 'description')}
        multiline
        minRows={2}
        maxRows={6}
        longest={longestText}
      />
      {channels.length > 0 && (
        <Choices
          heading={l.eventWhere}
          choices={[
            { key: 'event-in-voice', selected: inVoice, title: l.eventWhereVoice, onTap: setInVoice(true) },
            { key: 'event-elsewhere', selected: !inVoice, title: l.eventWhereElsewhere, onTap: setInVoice(false) },
          ]}
        />
      )}
      {inVoice ? (
        <TextField select data-key="event-channel" label={l.channelKindVoice} {...bindText(state, 'channelId')}>
          {channels.map(({ channelId, name }) => (
            <MenuItem key={channelId} value={channelId}>
              {name}
            </MenuItem>
          ))}
        </TextField>
      ) : (
        <LimitedField
          data-key="event-place"
          label={l.eventPlaceLabel}
          {...bindText(state, 'place')}
          // shown from the start, since saving needs a place
          helperText={l.errEventPlaceMissing}
          longest={longestText}
        />
      )}
      <LocalizationProvider dateAdapter={AdapterDayjs} {...dateLocaleOf(l.localeName)}>
        <TimeField
          dataKey="event-start"
          label={l.eventStarts}
          value={startsAt}
          saved={event?.start}
          onChange={(value) => state.setStart(value)}
        />
        {hasEnd ? (
          <div className={style.row}>
            <TimeField
              dataKey="event-end"
              label={l.eventEnds}
              value={endsAt}
              saved={state.savedEnd}
              onChange={(value) => {
                // Unlike `setStart`, this moves no other time. While the end is incomplete it is
                // undefined but `hasEnd` stays true, so the field remains visible and saving is
                // disabled until the end is complete or removed.
                state.endsAt = value
              }}
            />
            <IconAction size="medium" label={l.eventNoEnd} onClick={() => state.removeEnd()}>
              <RemoveIcon />
            </IconAction>
          </div>
        ) : (
          <Button
            data-key="event-set-end"
            startIcon={<ClockIcon />}
            className={style.add}
            onClick={() => state.addEnd()}
          >
            {l.eventSetEnd}
          </Button>
        )}
      </LocalizationProvider>
      <div className={style.row}>
        {hasCover && <span>{l.eventCoverPicture}</span>}
        <BusyButton data-key="event-cover" startIcon={<PictureIcon />} busy={busy} onClick={() => state.chooseCover()}>
          {l.eventPictureChoose}
        </BusyButton>
        {hasCover && (
          <IconAction size="medium" label={l.eventPictureRemove} onClick={() => state.removeCover()}>
            <RemoveIcon />
          </IconAction>
        )}
      </div>
    </AppDialog>
  )
})

/** Returns true if the event was saved. */
export const showEventEditor = (community: EventCommunity, event?: EventItemView) =>
  showDialog<boolean>((close) => <EventEditor community={community} event={event} close={close} />)
