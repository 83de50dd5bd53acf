/** `npm run node -- unlist ID` removes a community from the directory for good. Reports contain its id. */
import { linksScope } from '../../model/kind'
import { about } from '../../model/rows'
import { operatorCommand } from '../../node/operator'
import { refuse } from '../../node/rules'
import { barred, listing } from './model'

export const unlist = operatorCommand('unlist', async (typed, { rows, changes }) => {
  const id = typed.trim()
  // if the owner has unlisted the community meanwhile, its name is still in `about`
  const name = (rows.read(linksScope, listing, id) ?? rows.read(id, about, id))?.name ?? refuse(`no listing ${id}`)
  await changes.make(() => {
    rows.put(linksScope, barred, id, {})
    rows.remove(linksScope, listing, id)
  })
  return `${name} is no longer listed, and its owner can't list it again.`
})
