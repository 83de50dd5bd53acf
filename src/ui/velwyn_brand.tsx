/** The name of the application as a logo, with the version beside it. */
import * as core from '../core_bridge/core'
import { useL } from '../l10n/use_l'
import style from './velwyn_brand.module.css'

export const VelwynBrand = ({ size }: { size: number }) => {
  const l = useL()
  return (
    <div className={style.brand}>
      <span className={style.word} style={{ fontSize: `${size / 16}rem` }}>
        velwyn
      </span>
      <span className={style.version}>{l.appVersion(core.appVersion())}</span>
    </div>
  )
}
