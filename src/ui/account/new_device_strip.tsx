/**
 * A strip that names a device which was added to the account elsewhere. Whoever finds the recovery words can add one, so the
 * person hears of it on all others.
 */
import DeviceIcon from '@mui/icons-material/DevicesOtherRounded'
import Button from '@mui/material/Button'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { StoredIds } from '../parts/stored_ids'
import { Strip } from '../parts/strip'
import { openSettings } from '../settings/open_settings'
import { AddDeviceState } from './add_device_state'

/** After a new device was approved here, it can take this long until `core.devices` lists it. */
const listedWithinMs = 60_000

class NewDeviceState extends ViewState {
  /** The device that the strip names. */
  @observableRef accessor announced: core.DeviceView | undefined = undefined
  /** Ids of devices that needn't be announced. */
  readonly #known = new StoredIds('devices-known')

  override start() {
    this.own(onCoreEvent('profile', () => this.#check()))
    this.#known.load().then(() => this.#check())
  }

  async #check() {
    const devices = (await quietly(core.devices())) ?? []
    if (this.ended) return
    const newDevices = devices.filter(({ id, isThisDevice }) => !isThisDevice && !this.#known.has(id))
    const isFirstCheck = !devices.some(({ id }) => this.#known.has(id))
    // only one device is approved at a time: if there are more, the others were added elsewhere
    const isApprovedHere = newDevices.length === 1 && Date.now() < AddDeviceState.approvedAt + listedWithinMs
    if (isApprovedHere) AddDeviceState.approvedAt = 0
    if (isFirstCheck || isApprovedHere) for (const { id } of devices) this.#known.add(id)
    else this.announced = newDevices[0]
  }

  dismiss() {
    if (this.announced) this.#known.add(this.announced.id)
    this.announced = undefined
    this.#check()
  }
}

export const NewDeviceStrip = observer(({ home }: { readonly home: HomeScreenState }) => {
  const state = useViewState(() => new NewDeviceState())
  const l = useL()
  if (!state.announced) return null
  const look = () => {
    state.dismiss()
    openSettings(home, 'devices')
  }
  return (
    <Strip
      data-key="new-device"
      icon={<DeviceIcon fontSize="small" />}
      actions={
        <>
          <Button size="small" data-key="new-device-close" onClick={() => state.dismiss()}>
            {l.actionClose}
          </Button>
          <Button size="small" variant="contained" data-key="new-device-look" onClick={look}>
            {l.devicesTitle}
          </Button>
        </>
      }
    >
      {l.deviceAddedElsewhere(state.announced.name)}
    </Strip>
  )
})
