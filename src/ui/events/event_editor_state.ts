/** State of the dialog that creates or edits an event. */
import { computed, observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { FormState } from '../../toolkit/form_state'
import { pickImageBytes } from '../parts/pictures'
import { hourMs, proposedStart } from './event_times'

export interface EventCommunity {
  readonly communityId: string
  readonly name: string
  /** Voice channels in which events can be held. */
  readonly channels: readonly Pick<core.ChannelView, 'channelId' | 'name'>[]
}

export class EventEditorState extends FormState {
  @observable accessor title: string
  @observable accessor description: string
  @observable accessor place: string
  @observable accessor inVoice: boolean
  @observable accessor channelId: string
  /** Undefined while the date or time is incomplete. */
  @observable accessor startsAt: number | undefined
  /** Undefined without an end, or while its date or time is incomplete. */
  @observable accessor endsAt: number | undefined
  @observable accessor hasEnd: boolean
  @observableRef accessor cover: Uint8Array | undefined = undefined
  @observable accessor coverRemoved = false

  constructor(
    private readonly community: EventCommunity,
    private readonly event: core.EventItemView | undefined,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
    const { channels } = community
    this.title = event?.title ?? ''
    this.description = event?.description ?? ''
    this.place = event?.place ?? ''
    const isElsewhere = event?.channelId === ''
    this.inVoice = channels.length > 0 && !isElsewhere
    this.channelId = event?.channelId || (channels[0]?.channelId ?? '')
    this.startsAt = event?.start ?? proposedStart(Date.now())
    this.endsAt = this.savedEnd
    this.hasEnd = this.endsAt !== undefined
  }

  /** The event's end when the dialog was opened. The core returns 0 if it has none. */
  get savedEnd() {
    return this.event?.end || undefined
  }

  @computed get hasCover() {
    return this.cover !== undefined || (this.event?.hasCover === true && !this.coverRemoved)
  }

  @computed get isComplete() {
    const { title, inVoice, channelId, place, startsAt, endsAt, hasEnd } = this
    const hasPlace = (inVoice ? channelId : place.trim()) !== ''
    return title.trim() !== '' && hasPlace && startsAt !== undefined && (!hasEnd || endsAt !== undefined)
  }

  /** Sets the start. If the end isn't after it, moves the end to an hour later. */
  setStart(start: number | undefined) {
    this.startsAt = start
    if (start !== undefined && this.endsAt !== undefined && this.endsAt <= start) this.endsAt = start + hourMs
  }

  addEnd() {
    this.hasEnd = true
    this.endsAt = (this.startsAt ?? Date.now()) + hourMs
  }

  removeEnd() {
    this.hasEnd = false
    this.endsAt = undefined
  }

  async chooseCover() {
    const picture = await pickImageBytes()
    if (!picture) return
    this.cover = picture
    this.coverRemoved = false
  }

  removeCover() {
    this.cover = undefined
    this.coverRemoved = true
  }

  async save() {
    const { community, event, title, description, place, inVoice, channelId, startsAt, endsAt, cover, coverRemoved } =
      this
    if (startsAt === undefined) return
    await this.run(async () => {
      await core.saveEvent({
        communityId: community.communityId,
        eventId: event?.id,
        title,
        description,
        place: inVoice ? '' : place,
        channelId: inVoice ? channelId : undefined,
        start: startsAt,
        end: endsAt,
        cover,
        coverRemoved,
        // fields that weren't changed here keep what others have saved meanwhile
        known: event,
      })
      this.close(true)
    })
  }
}
