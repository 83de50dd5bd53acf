/** The list of the account's devices, where devices can be added and removed. */
import AddIcon from '@mui/icons-material/AddRounded'
import ThisDeviceIcon from '@mui/icons-material/ComputerRounded'
import DeviceIcon from '@mui/icons-material/DevicesOtherRounded'
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { tr } from '../../l10n/locales'
import { formatDateTime } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import { showAddDeviceDialog } from '../account/add_device_dialog'
import { chooseHomeNode } from '../account/move_account'
import { confirmWithPin } from '../account/pin_dialog'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { confirm } from '../parts/confirmation'
import { Failure } from '../parts/failure'
import { WhenFetched } from '../parts/when_fetched'
import style from './devices_settings.module.css'
import { SettingsCard, SettingsRow, SettingsView } from './settings_parts'

/**
 * Keeps the list of devices in `devices` and reloads it after a 'profile' event, an addition or a
 * removal. Clicks in the views below lead to add() or remove(), which first ask for the PIN or a
 * confirmation and then call the core through the inherited `run`. The views read `busy` and
 * `error` from this same state, so one state serves the list, its rows and the add button.
 */
class DevicesSettingsState extends FormState {
  readonly devices = new Fetched(core.devices)
  /**
   * `busy` is shared by the whole list, so this id tells which row shows the text for a running
   * removal.
   */
  @observable accessor removingId: string | undefined = undefined

  override start() {
    this.devices.load()
    // a device may have been added with the recovery words in the meantime
    this.own(onCoreEvent('profile', () => this.devices.refresh()))
  }

  add() {
    return this.run(async () => {
      // `ended` is read after the await, because the view may have gone while the PIN was being
      // asked. In that case, as after a refusal, no further dialog opens.
      if (!(await confirmWithPin(tr.deviceAddWarning)) || this.ended) return
      // other devices can't reach a node on this computer: the dialog then offers to move the account first
      let movesFirst = await showAddDeviceDialog()
      // A true result means that the account has to move first, so the dialog is shown again after
      // the move. With the results true, true, false it opens three times and chooseHomeNode()
      // runs twice.
      while (movesFirst) {
        await chooseHomeNode()
        movesFirst = await showAddDeviceDialog()
      }
      // The dialog's result tells whether to move, not whether a device was added, so the list is
      // read again in either case.
      await this.devices.refresh()
    })
  }

  async remove({ id, name }: core.DeviceView) {
    const sure = await confirm({
      title: tr.deviceRemoveAsk(name),
      explanation: tr.deviceRemoveExplain,
      yes: tr.botRemoveAction,
      danger: true,
    })
    if (!sure || this.ended) return
    this.removingId = id
    await this.run(() => core.removeDevice({ deviceId: id }))
    await this.devices.refresh()
    // Cleared after the refresh, so that the row keeps its removal text until the list has been
    // read again.
    this.removingId = undefined
  }
}

interface DeviceRowProps {
  readonly state: DevicesSettingsState
  readonly device: core.DeviceView
}

/**
 * This device has a fixed title, with its name moved to the note before the date, and no button to
 * remove it. The other rows have the name in the title.
 */
const DeviceRow = observer(({ state, device }: DeviceRowProps) => {
  const l = useL()
  const { id, name, isThisDevice, addedAt } = device
  return (
    <SettingsRow>
      <span className={`${style.device} ${isThisDevice ? style.own : ''}`}>
        {isThisDevice ? <ThisDeviceIcon /> : <DeviceIcon />}
        <span>
          {isThisDevice ? l.deviceThis : l.deviceNamed(name)}
          {/* devices with the same system have the same name: the date tells them apart */}
          <span className={dialog.note}>
            {isThisDevice && `${name} · `}
            {formatDateTime(addedAt, l)}
          </span>
        </span>
      </span>
      {!isThisDevice && (
        <BusyButton data-key="device-remove" busy={state.busy} onClick={() => state.remove(device)}>
          {state.removingId === id ? l.deviceRemoving : l.botRemoveAction}
        </BusyButton>
      )}
    </SettingsRow>
  )
})

const DevicesSettings = observer(() => {
  const state = useViewState(() => new DevicesSettingsState())
  const l = useL()
  return (
    <SettingsView>
      <p className={dialog.text}>{l.devicesExplain}</p>
      <WhenFetched fetched={state.devices}>
        {(devices) => (
          <SettingsCard>
            {devices.map((device) => (
              <DeviceRow key={device.id} state={state} device={device} />
            ))}
          </SettingsCard>
        )}
      </WhenFetched>
      <Failure text={state.error} />
      <Button
        data-key="add-device"
        variant="outlined"
        startIcon={<AddIcon />}
        sx={{ alignSelf: 'start' }}
        onClick={() => state.add()}
      >
        {l.deviceAdd}
      </Button>
    </SettingsView>
  )
})

export default DevicesSettings
