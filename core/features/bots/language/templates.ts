/**
 * Ready-made bots to start from. The application translates their names by these ids. Before a bot can be saved, the person has
 * to fill in empty texts, and choose a channel for "#choose" and a role for "@choose". `placeholders.ts` explains `{args2}` and
 * the like.
 */
import type { TemplateView } from '../../../../src/core_bridge/core'
import { readRules } from './flow'

/**
 * The keys become the template ids, and their order here is the order of the list. Indentation
 * inside the strings is part of the rules: it decides which lines belong to an "if". Braces
 * without a `$` stay as text for the bot to fill in later. Line order matters too. In `levels`,
 * each message adds 10, so the 20th brings progress to 200; it goes back to 0 and the level rises
 * before the message that shows it. In `giveaway`, "pick" leaves an empty member when nobody has
 * joined, so the check after it leads to the "otherwise".
 */
const rules: Readonly<Record<string, string>> = {
  welcome: `name "Welcome"
about "Greets everyone who joins."
when someone joins
  send "Welcome, {user}! 👋" in #choose`,
  auto_role: `name "Auto role"
about "Gives everyone who joins a role."
when someone joins
  give the role @choose`,
  reaction_roles: `name "Reaction roles"
about "React with ✅ to get a role."
when someone reacts with ✅ in #choose
  give the role @choose
when someone takes a reaction back with ✅ in #choose
  take the role @choose`,
  filter: `name "Filter"
about "Deletes links from new members and a word you choose."
when a message is posted
  if the text has a link and the member joined within 7 days
    delete the message
    add 1 to the member's warnings
    send "{user}, new members can't post links yet. Warning {member.warnings} of 3."
  if the text contains ""
    delete the message
    add 1 to the member's warnings
    send "{user}, that word isn't welcome here. Warning {member.warnings} of 3."
  if the member's warnings is at least 3
    timeout for 60 minutes
    set the member's warnings to 0`,
  levels: `name "Levels"
about "XP for messages. /rank shows yours."
when a message is posted
  add 10 to the member's xp
  add 10 to the member's progress
  if the member's progress is at least 200
    set the member's progress to 0
    add 1 to the member's level
    send "🎉 {user} reached level {member.level}!"
when /rank is used described as "Shows your level"
  reply "{user.name}: level {member.level}, {member.xp} XP"`,
  giveaway: `name "Giveaway"
about "/giveaway starts one, /draw picks a winner."
when /giveaway is used followed by "prize" described as "Starts a giveaway"
  clear joined for everyone
  send "🎁 Giveaway: {args}" with buttons "Join"
when the button "Join" is pressed
  if not the member's joined is 1
    set the member's joined to 1
    send "{user.name} has joined."
when /draw is used described as "Picks a winner"
  pick someone with joined
  if the member's joined is 1
    send "🎉 {user} wins!"
    clear joined for everyone
  otherwise
    reply "Nobody has joined yet."`,
  reminders: `name "Reminders"
about "/remind 30 Check the oven"
when /remind is used followed by "minutes text" described as "Reminds you by direct message"
  set the member's minutes to {arg1}
  if the member's minutes is at least 1
    remind "{args2}" after {arg1} minutes
    react with ⏰
  otherwise
    reply "Write it like this: /remind 30 Check the oven"`,
  polls: `name "Polls"
about "/poll Pizza tonight?"
when /poll is used followed by "question" described as "Starts a yes/no poll"
  start a poll "{args}" with answers "Yes", "No"`,
  fun: `name "Dice and 8-ball"
about "/roll and /8ball"
when /roll is used described as "Throws a die"
  reply "🎲 {1|2|3|4|5|6}"
when /8ball is used followed by "question" described as "Answers a yes/no question"
  reply "🎱 {Yes.|No.|Maybe.|Ask again later.}"`,
  announce: `name "Announcements"
about "Posts a message every few hours."
every 240 minutes
  send "" in #choose`,
  empty: `name "My bot"
about ""
when /hello is used
  reply "Hello, {user}!"`,
}

/**
 * Built once, when the module loads. Name and description are read from the rules themselves, so
 * they are written in one place only: `fun` gets the name "Dice and 8-ball" and the description
 * "/roll and /8ball". If `readRules` gives no flow for a text, the template stays in the list with
 * its id as name and an empty description, instead of failing the import. The defaults replace
 * only undefined, so the empty "about" of a template stays empty. The text itself is passed on
 * unchanged as `rules`.
 */
export const templates: readonly TemplateView[] = Object.entries(rules).map(([id, text]) => {
  const { name = id, about = '' } = readRules(text).flow ?? {}
  return { id, name, description: about, rules: text }
})
