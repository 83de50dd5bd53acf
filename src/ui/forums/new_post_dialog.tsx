/** The dialog that creates a post in a forum. Its text can mention people and contain emoji, as any message can. */
import TextField from '@mui/material/TextField'
import { computed, observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import type { ChannelContext } from '../channels/channel_context'
import { chooseByKey } from '../composer/composer_field'
import { ComposerText } from '../composer/composer_text'
import { entryId, SuggestionList } from '../composer/suggestion_list'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { ChoiceChip } from '../parts/choice_chip'
import { LimitedField } from '../parts/limited_field'
import style from './new_post_dialog.module.css'

/**
 * Collects a title, a text and tags for a new forum post and sends them in one call. NewPostDialog
 * makes a NewPostState and hands its ComposerText to PostText, which feeds typing, picked
 * suggestions and the field element back into it. The state works out from title and text together
 * by how much they are too long; the dialog disables its action while that is above 0 or the title
 * is blank. A post that succeeds closes the dialog with true.
 */
const longestTitle = 100

class NewPostState extends FormState {
  @observable accessor title = ''
  readonly body: ComposerText
  /** In the order in which they were chosen. */
  @observableRef accessor tagIds: readonly number[] = []

  constructor(
    private readonly context: ChannelContext,
    private readonly close: (posted: boolean) => void,
  ) {
    super()
    this.body = new ComposerText(context.home)
  }

  /** For `useStored`, which stores fields of this state. */
  get text() {
    return this.body.text
  }

  /**
   * Sets the text alone. Typing goes through `body.type` in PostText instead, which passes the
   * cursor position as well.
   */
  set text(text: string) {
    this.body.text = text
  }

  /** The title and a line break count too, since they are sent in the same message. */
  @computed get tooLongBy() {
    // Counts the encoded text and not the visible one, since `post` sends the encoded form. If the
    // limit were 2000, a title of 20 characters and an encoded text of 1990 would give 20 + 1 +
    // 1990 - 2000 = 11. Anything that fits gives 0, never a negative number.
    return Math.max(0, this.title.trim().length + 1 + this.body.encoded.length - core.maxMessageLength())
  }

  toggleTag(tagId: number) {
    // Assigns a new array each time, because only the reference is observed: a push into the old
    // one would redraw nothing. From [3, 7], toggling 3 gives [7], and toggling it again gives [7,
    // 3].
    this.tagIds = this.tagIds.includes(tagId) ? this.tagIds.filter((id) => id !== tagId) : [...this.tagIds, tagId]
  }

  async post() {
    const { home, community, channel } = this.context
    // Read once, before the question, so that the text that is sent is the very one that was
    // confirmed.
    const text = this.body.encoded
    // Asked outside `run`, so a refusal ends here with nothing sent and the dialog still open with
    // its contents.
    if (!(await home.composer.confirmEveryone(text))) return
    await this.run(async () => {
      const { title, tagIds } = this
      const { communityId } = community
      const { channelId } = channel
      await core.postForumThread({ communityId, channelId, title, text, tagIds })
      // Comes after the awaited call: if that fails, this line is skipped and the person keeps
      // what they have written.
      this.close(true)
    })
  }
}

const PostText = observer(({ body, tooLongBy }: { readonly body: ComposerText; readonly tooLongBy: number }) => {
  const l = useL()
  const listId = useId()
  // Without suggestions the list isn't rendered, so the ARIA attributes that refer to its id and
  // entries are left out too.
  const hasSuggestions = body.suggestions.length > 0
  return (
    <div className={style.text}>
      <TextField
        data-key="post-text"
        label={l.forumPostMessage}
        multiline
        minRows={3}
        maxRows={8}
        fullWidth
        inputRef={(field: HTMLTextAreaElement | null) => {
          // React passes null when the field is removed, so the state doesn't keep hold of an
          // element that is gone.
          body.field = field ?? undefined
        }}
        error={tooLongBy > 0}
        helperText={tooLongBy > 0 && l.messageTooLongBy(tooLongBy)}
        value={body.text}
        onChange={({ target }) =>
          body.type({ text: target.value, cursor: target.selectionStart ?? target.value.length })
        }
        onKeyDown={(event) => {
          // While an input method is composing, keys such as Enter belong to it, so `chooseByKey`
          // must not even be called. If it returns true, the key has been used for the
          // suggestions; the two calls below then keep the field from acting on it as well, for
          // example with a line break, and keep it from handlers further out.
          if (event.nativeEvent.isComposing || !chooseByKey(body, event.key)) return
          event.preventDefault()
          event.stopPropagation()
        }}
        slotProps={{
          htmlInput: hasSuggestions && {
            'aria-controls': listId,
            'aria-activedescendant': entryId(listId, body.selectedIndex),
          },
        }}
      />
      {hasSuggestions && (
        <SuggestionList
          id={listId}
          communityId={body.communityId}
          suggestions={body.suggestions}
          selected={body.selectedIndex}
          onPick={(suggestion) => body.pick(suggestion)}
        />
      )}
    </div>
  )
})

interface NewPostDialogProps {
  readonly context: ChannelContext
  readonly tags: readonly core.ForumTagView[]
  readonly close: (posted: boolean) => void
}

const NewPostDialog = observer(({ context, tags, close }: NewPostDialogProps) => {
  const state = useViewState(() => new NewPostState(context, close))
  const l = useL()
  // The key holds both ids, so each forum has a draft of its own. The names in the list must be
  // those of properties of NewPostState; 'text' is the accessor pair that leads to `body`.
  useStored(state, `post:${context.community.communityId}/${context.channel.channelId}`, ['title', 'text', 'tagIds'])
  const { title, tooLongBy, tagIds } = state
  return (
    <AppDialog
      title={l.forumNewPost}
      width={520}
      action={{
        key: 'post-create',
        label: l.forumPostSend,
        run: () => state.post(),
        disabled: title.trim() === '' || tooLongBy > 0,
      }}
      {...state.progress}
    >
      <LimitedField
        data-key="post-title"
        label={l.forumPostTitle}
        {...bindText(state, 'title')}
        autoFocus
        longest={longestTitle}
      />
      <PostText body={state.body} tooLongBy={tooLongBy} />
      {tags.length > 0 && (
        <fieldset className={style.tags}>
          <legend className={dialog.note}>{l.forumPostTags}</legend>
          {tags.map(({ id, name }) => (
            <ChoiceChip
              key={id}
              data-key={`post-tag-${id}`}
              label={name}
              chosen={tagIds.includes(id)}
              choose={() => state.toggleTag(id)}
            />
          ))}
        </fieldset>
      )}
    </AppDialog>
  )
})

/** Returns true if the post was created. */
export const showNewPostDialog = (context: ChannelContext, tags: readonly core.ForumTagView[]) =>
  showDialog<boolean>((close) => <NewPostDialog context={context} tags={tags} close={close} />)
