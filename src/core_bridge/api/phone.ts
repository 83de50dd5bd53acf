/** The picture in picture ("pip") of the user's own stream, and what this device can send: on phones, but on computers too. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, nothing, oneOf, optional, record, text, u32, unused, type Value } from '../wire'

/** How this device would encode a stream. */
export const PhonePlanView = record('PhonePlanView', {
  mime: text, // the codec
  encoder: text, // the encoder's name
  width: u32, // picture width in pixels
  height: u32, // picture height in pixels
  bitrate: u32, // bits per second
  fps: u32, // frames per second
})
export type PhonePlanView = Value<typeof PhonePlanView>

export const PhoneShareView = record('PhoneShareView', {
  canShare: bool, // the phone may share now
  problem: text, // why it may not, shown translated
  unused3: unused(text),
})
export type PhoneShareView = Value<typeof PhoneShareView>

export const PipView = record('PipView', {
  mode: oneOf('screen', 'camera', 'screen_camera', 'cameras'),
  smallPicture: text, // what the small picture shows, such as "front"; empty: no small picture
  smallHidden: bool, // the small picture is hidden
  smallLeft: f64, // small picture's left edge, fraction of the width
  smallTop: f64, // small picture's top edge, fraction of the height
  smallWidth: f64, // small picture's width, fraction of the width
  smallHeight: f64, // small picture's height, fraction of the height
  unused8: unused(text),
  width: u32, // width of the whole picture
  height: u32, // height of the whole picture
})
export type PipView = Value<typeof PipView>

/** Changes between the front and the back camera. */
export const phoneFlip = syncOperation(196, {}, nothing)
export const phonePip = syncOperation(197, {}, optional(PipView))
export const phonePipHide = syncOperation(198, { smallHidden: bool }, nothing)
/** `x` and `y` are the small picture's centre, in pixels of a view with this width and height. */
export const phonePipMove = syncOperation(199, { x: f64, y: f64, width: f64, height: f64 }, nothing)
/** Makes the small picture the large one. */
export const phonePipSwap = syncOperation(200, {}, nothing)
export const phonePlan = asyncOperation(202, { height: u32, portrait: bool, fps: u32 }, PhonePlanView)
export const phoneShare = syncOperation(203, {}, PhoneShareView)
