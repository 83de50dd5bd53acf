/** The composer of the open channel: the attachments, the link preview, the message that is replied to, and the text field. */
import LockIcon from '@mui/icons-material/LockOutlined'
import OpenIcon from '@mui/icons-material/PublicRounded'
import { observer } from 'mobx-react-lite'
import type { ChannelView, CommunityView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import type { ChannelContext } from '../channels/channel_context'
import { isSealed } from '../channels/channel_header_marks'
import { TimeoutNotice } from '../people/timeout_notice'
import { VoiceComposer } from '../voice_notes/voice_composer'
import { AttachButton, GifButton } from './attach_menu'
import { AttachedParts } from './attached_parts'
import { ComposerField } from './composer_field'
import { ComposerLinkPreview } from './composer_link_preview'
import { ReplyBar } from './reply_bar'
import { toNewestMessage } from './to_newest_message'

/**
 * Lays out everything around the text field from the state of the open channel and its draft.
 * Attachments, link preview and reply bar come first, each shown only if the draft has one, and a
 * running timeout takes the place of the field. What is typed goes to the draft, while sending and
 * pasted files go to `home.composer`. The hint checks `canSend` before anything else, so a channel
 * that can't be written in says so whatever its kind or encryption.
 */
const hintFor = (l: L, { kind, name }: CommunityView, channel: ChannelView) => {
  if (!channel.canSend) return l.chatCantSendIn(channel.name)
  if (kind !== 'community') return isSealed(channel) ? l.composerHintConversation(name) : l.composerHintBot(name)
  return isSealed(channel) ? l.composerHintEncrypted(channel.name) : l.composerHintOpen(channel.name)
}

export const Composer = observer(({ home, community, channel }: ChannelContext) => {
  const l = useL()
  const { composer, place } = home
  const { draft } = composer
  // Without a draft there is nothing to write into, and the code below relies on having one.
  if (!draft) return null
  const { replyTo, link, attachments } = draft
  const { encrypted, hasKeys, canSend, canAttach } = channel
  const { communityId, timeoutUntil } = community
  // An encrypted channel stays closed until its keys are there, even if `canSend` is true.
  // `canAttach` is left out on purpose of this value: text can still be written without it, and it
  // is checked separately for voice notes and the GIF button.
  const disabled = !canSend || (encrypted && !hasKeys) || place.isOpening
  const EncryptionIcon = isSealed(channel) ? LockIcon : OpenIcon
  // The removal runs first, and the focus moves after it. Used for every close button above the
  // field.
  const removeAndFocus = (remove: () => void) => {
    remove()
    // the pressed button disappears, so the focus moves to the text field
    composer.focus()
  }
  // Shared by the reply bar and the Escape key. Escape gets it only while there is a reply, so
  // otherwise the field leaves that key alone.
  const dropReply = () => draft.dropReply()
  return (
    <>
      {!attachments.isEmpty && <AttachedParts attachments={attachments} removeAndFocus={removeAndFocus} />}
      {link.preview && (
        <ComposerLinkPreview preview={link.preview} onClose={() => removeAndFocus(() => link.remove())} />
      )}
      {replyTo && <ReplyBar authorName={replyTo.authorName} onClose={() => removeAndFocus(dropReply)} />}
      {timeoutUntil > Date.now() ? (
        <TimeoutNotice home={home} communityId={communityId} until={timeoutUntil} />
      ) : (
        <VoiceComposer home={home} enabled={!disabled && canAttach} hasContent={draft.hasContent}>
          <ComposerField
            // a field of its own for each channel: its undo history must not bring back the text of another channel
            key={place.key}
            draft={draft}
            dataKey="composer"
            hint={home.voiceNotes.recorder.hint ?? hintFor(l, community, channel)}
            sendLabel={l.composerSend}
            sendShown={!layout.isNarrow || draft.hasContent}
            disabled={disabled}
            onSend={() => composer.send()}
            onUp={() => toNewestMessage(home)}
            onEscape={replyTo && dropReply}
            onFiles={(files) => composer.attach(files)}
            before={
              <>
                <AttachButton home={home} draft={draft} disabled={disabled} />
                {!layout.isNarrow && (
                  <EncryptionIcon sx={{ color: isSealed(channel) ? 'var(--accent)' : 'var(--warning)' }} />
                )}
              </>
            }
            after={!layout.isNarrow && <GifButton draft={draft} disabled={disabled || !canAttach} />}
          />
        </VoiceComposer>
      )}
    </>
  )
})
