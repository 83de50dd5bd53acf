/** Shows the application's version and the graphics hardware that draws it. */
import WarningIcon from '@mui/icons-material/WarningRounded'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { graphicsRenderer, isSoftware } from '../../platform/graphics'
import dialog from '../parts/app_dialog.module.css'
import style from './about_settings.module.css'
import { SettingsView } from './settings_parts'

/**
 * Needs no state or observer, because the values are read directly while drawing.
 */
const AboutSettings = () => {
  const l = useL()
  // If the name is empty, its line is left out. The warning is decided separately by `isSoftware`,
  // so that somebody with slow drawing learns that no graphics hardware is used.
  const renderer = graphicsRenderer()
  return (
    <SettingsView>
      <p className={dialog.text}>Velwyn {core.appVersion()}</p>
      {renderer !== '' && (
        <p data-key="gl-renderer" className={dialog.note}>
          {l.graphicsRenderer(renderer)}
        </p>
      )}
      {isSoftware(renderer) && (
        <p data-key="gl-software" className={style.warning}>
          <WarningIcon />
          {l.softwareGraphicsNotice}
        </p>
      )}
    </SettingsView>
  )
}

export default AboutSettings
