/** A person's profile card: name, status, dates, roles, and actions. */
import EditIcon from '@mui/icons-material/EditRounded'
import Button from '@mui/material/Button'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { presenceOf } from '../../background/presence'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { formatMediumDate } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog, showSheet } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { useViewState } from '../../toolkit/view_state'
import { VerifiedBadge } from '../account/verified_badge'
import type { HomeScreenState } from '../home/home_screen_state'
import { colorFromId, colorFromRgb } from '../palette'
import { BusyButton } from '../parts/busy_button'
import { SizedPicture } from '../parts/sized_picture'
import { WhenFetched } from '../parts/when_fetched'
import { bannerOf } from './banner_picture'
import { editProfile } from './edit_profile_action'
import { showMemberMenu } from './member_menu'
import { showNicknameDialog } from './nickname_dialog'
import { StatusAvatar, StatusDot, statusText } from './presence'
import { profileActions } from './profile_actions'
import style from './profile_card.module.css'

export class ProfileCardState extends FormState {
  @observableRef accessor banner: Uint8Array | undefined = undefined
  readonly profile: Fetched<core.ProfileView>

  constructor(
    readonly home: HomeScreenState,
    userId: string,
    readonly communityId: string | undefined,
    /** Closes the card; call this before something else is opened. */
    readonly close: () => void,
  ) {
    super()
    this.profile = new Fetched(async () => {
      const profile = await core.profile({ userId, communityId })
      // the card is shown without waiting for the banner
      this.#loadBanner(profile)
      return profile
    })
  }

  override start() {
    this.profile.load()
    // the other person may answer a friend request while the card is open
    this.react(
      () => this.home.friends.list.value,
      () => this.profile.refresh(),
    )
  }

  /** Runs an action, then reloads what the card shows. */
  act(work: () => Promise<unknown>) {
    return this.run(async () => {
      await work()
      await Promise.all([this.profile.refresh(), this.home.friends.list.refresh()])
    }, tr.actionFailed)
  }

  async changeNickname({ id, name, nickname }: core.ProfileView) {
    const { communityId } = this
    if (communityId === undefined) return
    if (!(await showNicknameDialog({ communityId, userId: id, name, nickname }))) return
    await Promise.all([this.profile.refresh(), this.home.data.reload()])
  }

  async #loadBanner(profile: core.ProfileView) {
    this.banner = await bannerOf(profile)
  }
}

interface CardProps {
  readonly state: ProfileCardState
}

interface ShownProps extends CardProps {
  readonly profile: core.ProfileView
}

interface ProfileCardProps {
  readonly home: HomeScreenState
  readonly userId: string
  readonly communityId: string | undefined
  readonly close: () => void
}

const ProfileCard = ({ home, userId, communityId, close }: ProfileCardProps) => {
  const state = useViewState(() => new ProfileCardState(home, userId, communityId, close))
  return (
    <div data-key="profile-card" className={style.card}>
      <WhenFetched fetched={state.profile}>{(profile) => <Profile state={state} profile={profile} />}</WhenFetched>
    </div>
  )
}

const Profile = observer(({ state, profile }: ShownProps) => {
  const l = useL()
  const { about, accountCreatedAt, joinedAt, address, name, nickname } = profile
  return (
    <>
      <Header state={state} profile={profile} />
      <div className={style.body}>
        <div className={style.who}>
          <h2 data-key={nickname === '' ? 'profile-name' : 'profile-nick'} className={style.name}>
            {nickname || name}
          </h2>
          {nickname !== '' && (
            <p data-key="profile-name" className={style.second}>
              {l.nicknameDisplayName(name)}
            </p>
          )}
          {address !== '' && <p className={style.address}>{address}</p>}
          <VerifiedBadge state={profile.verification} />
          <Presence profile={profile} />
        </div>
        {about !== '' && (
          <Section heading={l.profileAboutMe}>
            <p className={style.about}>{about}</p>
          </Section>
        )}
        {(accountCreatedAt > 0 || joinedAt > 0) && (
          <div className={style.dates}>
            {accountCreatedAt > 0 && <p>{l.profileAccountSince(formatMediumDate(accountCreatedAt, l))}</p>}
            {joinedAt > 0 && <p>{l.profileMemberSince(formatMediumDate(joinedAt, l))}</p>}
          </div>
        )}
        <Roles profile={profile} />
        {state.error !== undefined && (
          <p role="alert" className={style.error}>
            {state.error}
          </p>
        )}
        <Buttons state={state} profile={profile} />
      </div>
    </>
  )
})

const Header = observer(({ state, profile }: ShownProps) => {
  const { id, name, color } = profile
  const usualColor = `color-mix(in srgb, ${colorFromId(id)} 55%, transparent)`
  return (
    <header>
      <div className={style.banner} style={{ background: color === undefined ? usualColor : colorFromRgb(color) }}>
        {state.banner && <SizedPicture bytes={state.banner} />}
      </div>
      <div className={style.avatar}>
        <StatusAvatar id={id} name={name} size={80} />
      </div>
    </header>
  )
})

const Presence = observer(({ profile }: Pick<ShownProps, 'profile'>) => {
  const status = profile.isSelf ? profile.status : presenceOf(profile.id)
  return (
    <p className={style.presence}>
      <StatusDot status={status} size={10} />
      {statusText(useL(), status)}
    </p>
  )
})

const Section = ({ heading, children }: { readonly heading: string; readonly children: ReactNode }) => (
  <section className={style.section}>
    <h3 className={style.heading}>{heading}</h3>
    {children}
  </section>
)

const RoleChip = ({ name, color }: { readonly name: string; readonly color?: number }) => (
  <li className={style.role}>
    <span className={style.roleColor} style={{ background: color === undefined ? undefined : colorFromRgb(color) }} />
    {name}
  </li>
)

const Roles = ({ profile: { isOwner, roles } }: Pick<ShownProps, 'profile'>) => {
  const l = useL()
  if (!isOwner && roles.length === 0) return null
  return (
    <Section heading={l.profileRoles}>
      <ul className={style.roles}>
        {isOwner && <RoleChip name={l.profileOwner} />}
        {roles.map(({ name, color }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two roles may have the same name
          <RoleChip key={index} name={name} color={color} />
        ))}
      </ul>
    </Section>
  )
}

const Buttons = observer(({ state, profile }: ShownProps) => {
  const l = useL()
  const { busy, close, communityId, home } = state
  const edit = () => {
    close()
    editProfile(home)
  }
  // moderators often come here from a message, so the member's menu is offered here too
  const member = home.data.members.find(({ userId }) => userId === profile.id)
  const moderates = member && (member.canTimeout || member.canKick || member.canBan || member.canEditRoles)
  return (
    <div className={style.buttons}>
      {profileActions(state, profile).map(({ key, label, icon, detail, isMain, run }) => (
        <BusyButton
          key={key}
          data-key={key}
          variant={isMain ? 'contained' : 'outlined'}
          startIcon={icon}
          aria-description={detail}
          data-tip={detail}
          busy={busy}
          onClick={run}
        >
          {label}
        </BusyButton>
      ))}
      {profile.canSetNickname && communityId !== undefined && (
        <BusyButton
          data-key="profile-nickname"
          variant="outlined"
          busy={busy}
          onClick={() => state.changeNickname(profile)}
        >
          {profile.isSelf ? l.nicknameChange : l.nicknameSet}
        </BusyButton>
      )}
      {moderates && (
        <Button
          data-key="profile-manage"
          variant="outlined"
          aria-haspopup="menu"
          onClick={({ currentTarget }) => {
            const { left, top } = currentTarget.getBoundingClientRect()
            close()
            showMemberMenu(home, member, { x: left, y: top })
          }}
        >
          {l.memberManage(profile.name)}
        </Button>
      )}
      {profile.isSelf && (
        <Button data-key="profile-edit" variant="outlined" startIcon={<EditIcon />} onClick={edit}>
          {l.profileEdit}
        </Button>
      )}
    </div>
  )
})

/** Resolves when the card is closed. */
export const showProfileCard = (home: HomeScreenState, userId: string) => {
  const { currentCommunity } = home.place
  const friend = home.friends.list.value?.find(({ id }) => id === userId)
  const label = tr.profileNamed(friend?.name ?? home.data.nameOf(userId))
  const draw = (close: () => void) => (
    <ProfileCard home={home} userId={userId} communityId={currentCommunity?.communityId} close={close} />
  )
  return layout.isCompact ? showSheet(draw, label) : showDialog(draw, { floating: true, label })
}
