/** State of the storage settings: what this device stores, and its limits. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showNotice } from '../../toolkit/launchers'
import { messageGifs } from '../messages/gif_picture'
import { messageImages } from '../messages/message_image'
import { confirm } from '../parts/confirmation'

type Limits = Pick<core.StorageView, 'pictureLimitMib' | 'gifLimitMib'>

export class StorageSettingsState extends FormState {
  readonly storage = new Fetched(core.storage)

  override start() {
    this.storage.load()
  }

  async limit({ pictureLimitMib, gifLimitMib }: Limits) {
    await this.run(() => core.setCacheLimits({ pictureLimitMib, gifLimitMib }))
    await this.storage.refresh()
  }

  async clear() {
    const sure = await confirm({
      title: tr.storageCacheClearAsk,
      explanation: tr.storageCacheClearExplain,
      yes: tr.storageCacheClearConfirm,
    })
    if (!sure) return
    await this.run(async () => {
      await core.clearStorage()
      messageImages.clear()
      messageGifs.clear()
      showNotice(tr.storageCacheEmpty)
    })
    await this.storage.refresh()
  }
}
