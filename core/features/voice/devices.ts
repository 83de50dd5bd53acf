/** Lists microphones and speakers. They are identified by their names, since the browser gives them new ids at each start. */
import type { VoiceDevicesView } from '../../../src/core_bridge/core'

/** The browser lists the system's default devices twice: under their own ids, and under these. */
const isAlias = ({ deviceId }: MediaDeviceInfo) => deviceId === 'default' || deviceId === 'communications'

const ofKind = (devices: readonly MediaDeviceInfo[], kind: MediaDeviceKind) => {
  // without permission for the microphone, the browser gives no names
  const all = devices.filter((device) => device.kind === kind && device.label !== '')
  const real = all.filter((device) => !isAlias(device))
  const systemDefault = all.find(({ deviceId }) => deviceId === 'default')
  return {
    devices: real.map(({ label }) => ({ id: label, name: label })),
    defaultName: real.find(({ groupId }) => groupId === systemDefault?.groupId)?.label ?? '',
  }
}

export const voiceDevices = async (): Promise<VoiceDevicesView> => {
  const devices = await navigator.mediaDevices.enumerateDevices()
  const inputs = ofKind(devices, 'audioinput')
  const outputs = ofKind(devices, 'audiooutput')
  return {
    inputDevices: inputs.devices,
    outputDevices: outputs.devices,
    defaultInputName: inputs.defaultName,
    defaultOutputName: outputs.defaultName,
  }
}
