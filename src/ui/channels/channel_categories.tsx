/** Creates, renames, moves and deletes categories of channels. */
import DownIcon from '@mui/icons-material/ArrowDownwardRounded'
import UpIcon from '@mui/icons-material/ArrowUpwardRounded'
import NewIcon from '@mui/icons-material/CreateNewFolderOutlined'
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import RenameIcon from '@mui/icons-material/EditOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { showMenu } from '../../toolkit/menu'
import type { Point } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { confirm } from '../parts/confirmation'
import { askName } from '../parts/name_dialog'

/**
 * Offers the changes that can be made to a community's categories, as menu actions and as steps up
 * or down. Names are asked for in a dialog whose save callback calls the core, and the home data
 * is reloaded once the dialog is done. Deleting and moving go through home.change instead, with a
 * text to show for failure. Moves take the community from the place that is open, whereas
 * creating, renaming and deleting are given its id.
 */
const askCategoryName = async (
  home: HomeScreenState,
  about: { readonly title: string; readonly name?: string },
  save: (name: string) => Promise<unknown>,
) => {
  // What askName gives back isn't looked at, so the reload below follows a dialog that ended
  // without saving too.
  await askName({ ...about, label: tr.categoryNameLabel, longest: core.maxCategoryName(), save })
  await home.data.reload()
}

const createCategory = (home: HomeScreenState, communityId: string) =>
  askCategoryName(home, { title: tr.categoryCreate }, (name) => core.createCategory({ communityId, name }))

/**
 * Gives false for conversations and for people who can't manage the community, so that callers can
 * put the result straight into a list of optional actions.
 */
export const newCategoryAction = (
  home: HomeScreenState,
  { communityId, kind, canManage }: core.CommunityView,
): Action | false =>
  kind === 'community' &&
  canManage && {
    key: 'category',
    label: tr.categoryCreate,
    icon: <NewIcon />,
    run: () => createCategory(home, communityId),
  }

const renameCategory = (home: HomeScreenState, communityId: string, { categoryId, name: present }: core.CategoryView) =>
  askCategoryName(home, { title: tr.categoryRename, name: present }, async (name) => {
    // The dialog starts with the present name. Saving it unchanged counts as done, without a call
    // to the core.
    if (name !== present) await core.renameCategory({ communityId, categoryId, name })
  })

const deleteCategory = async (home: HomeScreenState, communityId: string, { categoryId, name }: core.CategoryView) => {
  const sure = await confirm({
    title: tr.categoryDeleteAsk(name),
    explanation: tr.categoryDeleteExplain,
    yes: tr.categoryDeleteConfirm,
    danger: true,
  })
  // Nothing is deleted unless the question was answered with yes.
  if (sure) await home.change(() => core.deleteCategory({ communityId, categoryId }), tr.channelListChangeFailed)
}

export const moveCategory = (home: HomeScreenState, categoryId: number, position: number) => {
  const { communityId } = home.place
  if (communityId !== undefined)
    home.change(() => core.moveCategory({ communityId, categoryId, position }), tr.channelListChangeFailed)
}

/** Moves a category of the open community up or down by one, unless it is already the first or last. */
export const stepCategory = (home: HomeScreenState, { categoryId }: core.CategoryView, step: 1 | -1) => {
  const { currentCommunity: community } = home.place
  // Also covers the case that no community is open, as the missing value is falsy.
  if (!community?.canManage) return
  const position = community.categories.findIndex((category) => category.categoryId === categoryId) + step
  // The index must exist in the list. With three categories, a step up from 0 gives -1 and a step
  // down from 2 gives 3, and neither moves anything.
  if (position in community.categories) moveCategory(home, categoryId, position)
}

const categoryActions = (
  home: HomeScreenState,
  community: core.CommunityView,
  category: core.CategoryView,
): readonly Action[] => {
  const { communityId, categories } = community
  // The first and last category are recognised by object identity, so the category must come from
  // this very community's list. A copy with the same id would be offered both moves. A single
  // category is first and last at once, and gets neither.
  return actionsOf(
    {
      key: 'rename',
      label: tr.categoryRename,
      icon: <RenameIcon />,
      run: () => renameCategory(home, communityId, category),
    },
    categories[0] !== category && {
      key: 'up',
      label: tr.channelMoveUp,
      icon: <UpIcon />,
      run: () => stepCategory(home, category, -1),
    },
    categories.at(-1) !== category && {
      key: 'down',
      label: tr.channelMoveDown,
      icon: <DownIcon />,
      run: () => stepCategory(home, category, 1),
    },
    {
      key: 'delete',
      label: tr.categoryDelete,
      icon: <DeleteIcon />,
      run: () => deleteCategory(home, communityId, category),
      danger: true,
    },
  )
}

export const showCategoryMenu = (home: HomeScreenState, category: core.CategoryView, at: Point | Element) => {
  const { currentCommunity: community } = home.place
  if (community) showMenu(at, categoryActions(home, community, category), category.name)
}
