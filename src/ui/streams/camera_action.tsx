/** Turns the person's camera in a call on and off, and switches to another one. */
import CameraIcon from '@mui/icons-material/VideocamOutlined'
import CameraOnIcon from '@mui/icons-material/VideocamRounded'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import type { ScreenShare } from './screen_share'

export const toggleCallCamera = async (share: ScreenShare) => {
  const { camera, cameraRefusal } = share
  if (camera?.on) core.cameraOff()
  else if (cameraRefusal) showNotice(errorText(cameraRefusal))
  else {
    const isOn = await attempt(() => core.cameraOn({ facing: 'front' }))
    // the call view would close the stream that the person watches
    if (isOn && share.watching === undefined) share.setCallViewOpen(true)
  }
  await share.refresh()
}

export const flipCallCamera = async (share: ScreenShare) => {
  await attempt(() => core.cameraOn({ facing: share.camera?.facing === 'back' ? 'front' : 'back' }))
  await share.refresh()
}

/** If the camera isn't allowed, the button's label says why. */
export const cameraAction = ({ share }: HomeScreenState): Action | false => {
  const { camera, cameraRefusal } = share
  if (!camera?.active) return false
  const label = camera.on ? tr.cameraTurnOff : tr.cameraTurnOn
  return {
    key: 'camera-button',
    label: cameraRefusal ? `${label}: ${errorText(cameraRefusal)}` : label,
    icon: camera.on ? <CameraOnIcon /> : <CameraIcon />,
    checked: camera.on,
    run: () => toggleCallCamera(share),
  }
}
