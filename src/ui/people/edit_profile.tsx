/** The dialog in which people edit their own profile card: a short text, a colour and a banner. */
import ImageIcon from '@mui/icons-material/ImageOutlined'
import Button from '@mui/material/Button'
import { observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { colorFromRgb } from '../palette'
import { AppDialog } from '../parts/app_dialog'
import { ColorPicker } from '../parts/color_picker'
import { LimitedField } from '../parts/limited_field'
import { pickImageBytes } from '../parts/pictures'
import { SizedPicture } from '../parts/sized_picture'
import { WhenFetched } from '../parts/when_fetched'
import { bannerOf } from './banner_picture'
import style from './edit_profile.module.css'

/** The core's limit (`core/model/profile.ts`). */
const longestAbout = 190

/**
 * Holds an edited copy of the profile. `start` fetches the profile into the fields, the dialog
 * changes them, and `save` sends them all at once. The bytes in `banner` only feed the preview and
 * a new upload; the two private flags decide what saving does to the stored banner.
 */
class EditProfileState extends FormState {
  @observable accessor about = ''
  @observable accessor color: number | undefined = undefined
  @observableRef accessor banner: Uint8Array | undefined = undefined
  /** The banner was chosen in this dialog and has to be saved. */
  #isBannerNew = false
  /** Unless a new banner was chosen, saving keeps the one that the profile has, even if it couldn't be fetched. */
  #keepsBanner = false

  /** Nothing can be saved until the profile is loaded: empty fields would overwrite it. */
  readonly profile = new Fetched(async () => {
    const profile = await core.profile({ userId: this.me })
    this.about = profile.about
    this.color = profile.color
    this.banner = await bannerOf(profile)
    // Taken from the profile and not from the fetched bytes, since `banner` can be undefined here
    // although the profile has one.
    this.#keepsBanner = profile.hasBanner
    return profile
  })

  constructor(
    private readonly me: string,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
  }

  override start() {
    this.profile.load()
  }

  async chooseBanner() {
    const picture = await pickImageBytes()
    // Without a picture, for instance when the choice was cancelled, the present banner and both
    // flags stay as they are.
    if (!picture) return
    this.banner = picture
    this.#isBannerNew = true
  }

  /**
   * Emptying `banner` only clears the preview. What tells the core to drop a stored banner is
   * `#keepsBanner`, which becomes false here and isn't set to true again by choosing another
   * picture.
   */
  removeBanner() {
    this.banner = undefined
    this.#isBannerNew = false
    this.#keepsBanner = false
  }

  save() {
    return this.run(async () => {
      // Three cases for the banner: untouched, no bytes are sent and `hasBanner` repeats what the
      // profile said; removed, no bytes are sent and `hasBanner` is false; newly chosen, the bytes
      // are sent. A banner that was merely fetched is never uploaded again.
      const { about, color, banner } = this
      await core.setProfile({
        about,
        color,
        banner: this.#isBannerNew ? banner : undefined,
        hasBanner: this.#keepsBanner,
      })
      // Reached only if the core has accepted the profile. After a failure the dialog stays open
      // with everything that was typed.
      this.close(true)
    }, tr.actionFailed)
  }
}

interface EditProfileProps {
  readonly me: string
  readonly close: (saved: boolean) => void
}

const EditProfile = observer(({ me, close }: EditProfileProps) => {
  const state = useViewState(() => new EditProfileState(me, close))
  const l = useL()
  // The value is undefined while the profile is being fetched and also if that fails, so saving
  // stays impossible in both cases.
  const disabled = state.profile.value === undefined
  return (
    <AppDialog
      title={l.profileEdit}
      width={440}
      action={{ key: 'profile-save', label: l.actionSave, run: () => state.save(), disabled }}
      {...state.progress}
    >
      <WhenFetched fetched={state.profile}>{() => <ProfileFields state={state} />}</WhenFetched>
    </AppDialog>
  )
})

/**
 * A component of its own, so that typing or picking a colour renders the fields again and not the
 * whole dialog, which doesn't read them.
 */
const ProfileFields = observer(({ state }: { readonly state: EditProfileState }) => {
  const l = useL()
  // The banner isn't among the stored fields; only the text and the colour are.
  useStored(state, 'profile', ['about', 'color'])
  // The preview paints the colour as a background and lays the banner over it. Only undefined
  // means that there is no colour: 0 is a valid value and is painted.
  const { banner, color } = state
  return (
    <>
      <LimitedField
        data-key="profile-about"
        label={l.profileAboutMe}
        placeholder={l.profileBioHint}
        {...bindText(state, 'about')}
        longest={longestAbout}
        multiline
        minRows={2}
        maxRows={4}
      />
      <ColorPicker
        label={l.profileBanner}
        value={color}
        onChanged={(chosen) => {
          state.color = chosen
        }}
      />
      <div
        data-key="profile-banner"
        className={style.banner}
        style={{ background: color === undefined ? undefined : colorFromRgb(color) }}
      >
        {banner && <SizedPicture bytes={banner} />}
      </div>
      <div className={style.buttons}>
        <Button
          data-key="profile-picture-choose"
          variant="outlined"
          startIcon={<ImageIcon />}
          onClick={() => state.chooseBanner()}
        >
          {l.profilePictureChoose}
        </Button>
        {banner && (
          <Button data-key="profile-picture-remove" onClick={() => state.removeBanner()}>
            {l.profilePictureRemove}
          </Button>
        )}
      </div>
    </>
  )
})

/** Returns true if the profile was saved. */
export const showEditProfile = (me: string) => showDialog<boolean>((close) => <EditProfile me={me} close={close} />)
