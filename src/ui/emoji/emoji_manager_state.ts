/**
 * Changes a community's emoji, stickers and sounds. All views share the list in `CommunityEmojis`, so they show changes at
 * once.
 */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { bytesOf, pickFiles } from '../../platform/pick_files'
import type { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { confirm } from '../parts/confirmation'
import { askName } from '../parts/name_dialog'
import { CommunityEmojis } from './community_emojis'

export type EmojiKind = 'emoji' | 'sticker' | 'sound'

const askEmojiName = (kind: EmojiKind, title: string, name: string, save: (name: string) => Promise<unknown>) =>
  askName({
    title,
    label: tr.emojiNewName,
    name,
    longest: core.maxEmojiName(),
    // stickers and sounds aren't written in messages
    hint: kind === 'emoji' ? tr.emojiNameHint : tr.emojiNameRule,
    rule: { text: tr.emojiNameRule, allows: (name) => core.emojiNameOk({ name }) },
    save,
  })

const pictures = '.png,.webp,.gif,.jpg,.jpeg'
const acceptedFiles: Readonly<Record<EmojiKind, string>> = {
  emoji: pictures,
  sticker: pictures,
  sound: '.ogg,.opus,.wav',
}

export class EmojiManagerState extends FormState {
  @observable accessor kind: EmojiKind

  readonly emojis: Fetched<core.CommunityEmojiView>

  constructor(
    private readonly communityId: string,
    kind: EmojiKind,
  ) {
    super()
    this.kind = kind
    this.emojis = CommunityEmojis.fetchedFor(communityId)
  }

  override start() {
    this.emojis.load()
  }

  async add() {
    const { communityId, kind } = this
    const [file] = await pickFiles({ accept: acceptedFiles[kind] })
    if (!file || this.ended) return
    const proposedName = core.emojiNameFromFile({ fileName: file.name })
    await askEmojiName(kind, tr.emojiNameFor(file.name), proposedName, async (name) =>
      core.addCommunityEmoji({ communityId, kind, name, bytes: await bytesOf(file) }),
    )
    await this.emojis.refresh()
  }

  async rename({ id, name }: core.EmojiItemView) {
    const { communityId, kind } = this
    await askEmojiName(kind, tr.renameEmojiItem(name), name, async (newName) => {
      if (newName !== name) await core.renameCommunityEmoji({ communityId, itemId: id, name: newName })
    })
    await this.emojis.refresh()
  }

  async remove({ id, name }: core.EmojiItemView) {
    const sure = await confirm({
      title: tr.removeEmojiItemQuestion(name),
      explanation: tr.removeEmojiItemWarning,
      yes: tr.removeEmojiItem(name),
      danger: true,
    })
    if (!sure) return
    await this.run(async () => {
      await core.removeCommunityEmoji({ communityId: this.communityId, itemId: id })
      await this.emojis.refresh()
    })
  }

  playSound({ id }: core.EmojiItemView) {
    return this.run(() => core.soundboardPreview({ communityId: this.communityId, soundId: id }))
  }
}
