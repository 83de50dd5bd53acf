/** The user's camera in a call. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, nothing, oneOf, record, text, u32, u64, unused, type Value } from '../wire'

export const CallCameraView = record('CallCameraView', {
  active: bool, // the call offers the camera
  allowed: bool, // the user may turn the camera on in this channel
  reason: text, // another reason against turning it on; empty: none
  on: bool,
  facing: oneOf('front', 'back'),
  height: u32, // picture height being sent
  fps: u32, // frames per second being sent
  encoder: text, // codec's name; empty: no tooltip
  encoderDetail: text, // encoder in use
  viewers: u32, // number of people who see the camera
  nobodyWatching: bool, // nobody watches, so no video is sent
  problem: text, // problem of the camera, shown translated; empty: none
  unused13: unused(u32),
  unused14: unused(u32),
  unused15: unused(u64),
})
export type CallCameraView = Value<typeof CallCameraView>

export const cameraOff = syncOperation(29, {}, nothing)
export const cameraOn = asyncOperation(30, { facing: text }, nothing)
export const cameraState = asyncOperation(33, {}, CallCameraView, { canFail: false })
