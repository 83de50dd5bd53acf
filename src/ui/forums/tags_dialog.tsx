/** The dialog that renames, adds and removes the tags of a forum. All changes are saved together. */
import AddIcon from '@mui/icons-material/AddRounded'
import RemoveIcon from '@mui/icons-material/CloseRounded'
import Button from '@mui/material/Button'
import { observable, observableShallow } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import type { ChannelIds } from '../messages/message_ids'
import { AppDialog } from '../parts/app_dialog'
import { IconAction } from '../parts/icon_action'
import { LimitedField } from '../parts/limited_field'
import { WhenFetched } from '../parts/when_fetched'
import style from './tags_dialog.module.css'

/**
 * Edits a copy of a forum's tags and hands the whole list back in one call. TagsDialogState turns
 * the loaded tags into rows, each TagField changes the name of its row in place, and adding or
 * removing touches only the rows until `save` sends them in the order shown. The limit on the
 * number of tags works by hiding the button that adds one, and rows that are still blank count
 * towards it.
 */
const mostTags = 20
const longestTag = 20

/**
 * One editable line of the dialog. It needs a key besides its id, because several new rows can
 * exist at once and all of them have an undefined id.
 */
class TagRow {
  @observable accessor name: string

  constructor(
    /** Undefined for a new tag. */
    readonly id: number | undefined,
    name: string,
    /** Identifies the row in the list. */
    readonly key: number,
  ) {
    this.name = name
  }
}

class TagsDialogState extends FormState {
  /**
   * The tags as they were when the dialog opened. They are sent along when the person saves, so that tags that others have
   * changed since then stay as they are.
   */
  readonly loaded = new Fetched(() => core.forumTags(this.channel))
  /**
   * Observes which rows are in the list; the name of a row is observable by itself in TagRow.
   */
  @observableShallow accessor rows: TagRow[] = []
  #lastKey = 0

  constructor(
    private readonly channel: ChannelIds,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
  }

  /**
   * The reaction is set up before loading starts, so that the arrival of the tags can't be missed.
   * It replaces all rows with fresh ones, and takes an undefined value for an empty list.
   */
  override async start() {
    this.react(
      () => this.loaded.value,
      (tags = []) => {
        this.rows = tags.map(({ id, name }) => this.#row(id, name))
        // A forum without tags starts with one blank row to type in. Left blank, it is dropped by
        // `save`.
        if (tags.length === 0) this.add()
      },
    )
    await this.loaded.load()
  }

  add() {
    // The undefined id marks the tag as new, and also makes TagField focus its field when it
    // appears.
    this.rows.push(this.#row(undefined, ''))
  }

  remove(row: TagRow) {
    // The row must be one from the list: for another, `indexOf` gives -1 and `splice` would take
    // away the last row.
    this.rows.splice(this.rows.indexOf(row), 1)
  }

  save() {
    const { communityId, channelId } = this.channel
    // Ids and names are both taken from this one list, so that equal positions belong together.
    // Rows with id 4 and ' News ', no id and 'Help', and no id and ' ' become the ids [4,
    // undefined] and the names ['News', 'Help']. An existing tag whose name was cleared is left
    // out just like one whose row was removed.
    const named = this.rows.filter(({ name }) => name.trim() !== '')
    return this.run(async () => {
      await core.setForumTags({
        communityId,
        channelId,
        tagIds: named.map(({ id }) => id),
        tagNames: named.map(({ name }) => name.trim()),
        known: this.loaded.value ?? [],
      })
      // Reached only if the call succeeds; otherwise the dialog stays open with the edited rows.
      this.close(true)
    })
  }

  /**
   * Counts up from 1 and never reuses a number, so that removing a row in the middle leaves the
   * fields and the focus of the others alone.
   */
  #row(id: number | undefined, name: string) {
    return new TagRow(id, name, ++this.#lastKey)
  }
}

interface TagFieldProps {
  readonly row: TagRow
  readonly index: number
  readonly onRemove: () => void
}

/**
 * The index only goes into the `data-key` and shifts when an earlier row is removed; what ties a
 * field to its row is the key set by the list.
 */
const TagField = observer(({ row, index, onRemove }: TagFieldProps) => {
  const l = useL()
  return (
    <div className={style.row}>
      <LimitedField
        data-key={`forum-tag-name-${index}`}
        size="small"
        label={l.forumTagLabel}
        {...bindText(row, 'name')}
        autoFocus={row.id === undefined}
        fullWidth
        longest={longestTag}
      />
      <IconAction size="medium" label={l.forumRemoveTag(row.name)} onClick={onRemove}>
        <RemoveIcon />
      </IconAction>
    </div>
  )
})

interface TagsDialogProps extends ChannelIds {
  readonly name: string
  readonly close: (saved: boolean) => void
}

const TagsDialog = observer(({ communityId, channelId, name, close }: TagsDialogProps) => {
  const state = useViewState(() => new TagsDialogState({ communityId, channelId }, close))
  const l = useL()
  const { loaded, rows } = state
  return (
    <AppDialog
      title={l.forumTagsTitle(name)}
      width={420}
      action={{
        key: 'forum-tags-save',
        label: l.actionSave,
        run: () => state.save(),
        disabled: loaded.value === undefined,
      }}
      {...state.progress}
    >
      <WhenFetched fetched={loaded}>
        {() => (
          <>
            {rows.map((row, index) => (
              <TagField key={row.key} row={row} index={index} onRemove={() => state.remove(row)} />
            ))}
          </>
        )}
      </WhenFetched>
      {loaded.value && rows.length < mostTags && (
        <Button data-key="forum-tag-add" startIcon={<AddIcon />} className={style.add} onClick={() => state.add()}>
          {l.forumAddTag}
        </Button>
      )}
    </AppDialog>
  )
})

/** Returns true if the tags were saved. */
export const showTagsDialog = (forum: ChannelIds & { readonly name: string }) =>
  showDialog<boolean>((close) => <TagsDialog {...forum} close={close} />)
