/** Groups a community's members by the headings of the member panel. */
import type { MemberView } from '../../core_bridge/core'

export const memberSections = (members: readonly MemberView[], isHere: (member: MemberView) => boolean) => {
  const owners: MemberView[] = []
  const ranked: MemberView[] = []
  const others: MemberView[] = []
  const offline: MemberView[] = []
  for (const member of members) {
    if (!isHere(member)) offline.push(member)
    // only owners have a hidden rank; the label isn't enough, since a role may be called "Owner" too
    else if (member.rankHidden) owners.push(member)
    else if (member.rankLabel !== '') ranked.push(member)
    else others.push(member)
  }
  return { owners, ranked, others, offline }
}
