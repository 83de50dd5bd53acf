/** The attachments of a message that is being written: a picture or a GIF, files, and further pictures. */
import { computed, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { bytesOf } from '../../platform/pick_files'
import { showNotice } from '../../toolkit/launchers'
import { type MeasuredPicture, measurePicture } from '../parts/sized_picture'

/** Larger files are never read as pictures: no camera makes such large ones. */
const mostPictureBytes = 64 * 1024 * 1024

/** If more pictures than this are added at once, the others are attached as files. */
const mostPictures = 10

export interface Attached {
  readonly picture?: MeasuredPicture
  readonly gif?: core.GifItemView
  readonly files: readonly core.NewFileView[]
  /** Further pictures. Each is sent as a message of its own after this one. */
  readonly morePictures?: readonly MeasuredPicture[]
}

const nothing: Attached = { files: [] }

/** The attachments of a draft that was stored before the last restart. */
export const restoreAttached = async ({ pictures, gif, files }: core.DraftView): Promise<Attached> => {
  const measured = await Promise.all(pictures.map(measurePicture))
  if (gif) return { gif, morePictures: measured, files }
  const [picture, ...morePictures] = measured
  return { picture, morePictures, files }
}

/** Undefined if the file isn't a picture, whatever its name says. */
const readPicture = async (file: File) => {
  if (file.size > mostPictureBytes) return undefined
  try {
    return await measurePicture(await bytesOf(file))
  } catch {
    return undefined
  }
}

export class Attachments {
  @observableRef accessor attached = nothing

  @computed get isEmpty() {
    const { picture, gif, files } = this.attached
    return !picture && !gif && files.length === 0
  }

  /** Whether another file can be attached. */
  @computed get hasRoom() {
    return this.attached.files.length < core.maxFiles()
  }

  /** A message has one picture or one GIF: the last one chosen. */
  attachGif(gif: core.GifItemView) {
    this.attached = { ...this.attached, picture: undefined, gif }
  }

  async attachPicture(file: File) {
    const picture = await readPicture(file)
    if (picture) this.attached = { ...this.attached, gif: undefined, picture }
    else showNotice(tr.errNotAReadableImage)
  }

  /** Without `removed`, removes the first picture or the GIF. The next picture takes its place. */
  removePicture(removed = this.attached.picture) {
    const { picture, gif, morePictures = [], files } = this.attached
    if (gif && removed) {
      this.attached = { gif, morePictures: morePictures.filter((one) => one !== removed), files }
      return
    }
    const [first, ...others] = (picture ? [picture, ...morePictures] : morePictures).filter((one) => one !== removed)
    this.attached = { files, picture: first, morePictures: others }
  }

  removeFile(file: core.NewFileView) {
    this.attached = { ...this.attached, files: this.attached.files.filter((other) => other !== file) }
  }

  /** Attaches dropped or pasted files: pictures as pictures, whatever their names, all others as files. */
  async attach(files: readonly File[]) {
    const pictures: MeasuredPicture[] = []
    const others: File[] = []
    for (const file of files) {
      const picture = pictures.length < mostPictures ? await readPicture(file) : undefined
      if (picture) pictures.push(picture)
      else others.push(file)
    }
    const { picture, gif, morePictures = [] } = this.attached
    const [first, ...following] = pictures
    if (picture || gif) this.attached = { ...this.attached, morePictures: [...morePictures, ...pictures] }
    else this.attached = { ...this.attached, picture: first, morePictures: following }
    if (others.length > 0) await this.attachFiles(others)
  }

  /** Attaches as many files as a message can have. If some are refused, a notice tells the first reason. */
  async attachFiles(files: readonly File[]) {
    const most = core.maxFiles()
    const refusals: string[] = []
    const accepted: core.NewFileView[] = []
    for (const file of files) {
      if (this.attached.files.length + accepted.length >= most) {
        refusals.push(tr.fileTooMany(most))
        break
      }
      try {
        accepted.push(await readFile(file))
      } catch (refusal) {
        refusals.push(refusal instanceof Refusal ? refusal.message : tr.fileUnreadable(file.name))
      }
    }
    // race: other files may have been attached while these were read
    const room = most - this.attached.files.length
    if (accepted.length > room) refusals.push(tr.fileTooMany(most))
    const [refusal] = refusals
    runInAction(() => {
      this.attached = { ...this.attached, files: [...this.attached.files, ...accepted.slice(0, room)] }
    })
    if (refusal !== undefined) showNotice(refusal)
  }

  /** Attaches again what couldn't be sent, unless something else is attached by now. */
  putBack(attached: Attached) {
    if (this.isEmpty) this.attached = attached
  }

  /** Removes all attachments, and returns them. */
  take() {
    const { attached } = this
    this.attached = nothing
    return attached
  }
}

/** Why a file can't be attached, in the person's language. */
class Refusal extends Error {}

const readFile = async (file: File): Promise<core.NewFileView> => {
  const name = file.name || 'file'
  if (file.size > core.maxFileBytes()) throw new Refusal(tr.fileTooLarge(name))
  const bytes = await bytesOf(file)
  if (bytes.length === 0) throw new Refusal(tr.fileUnreadable(name))
  return { name, type: file.type, bytes }
}
