/** The dialog that offers templates for a new bot. */
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import type { TemplateView } from '../../core_bridge/core'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import style from './template_picker.module.css'

/** Templates that the application knows have translated texts; others are shown as the core describes them. */
const wordsFor = (l: L, { id, name, description }: TemplateView) => {
  // Keyed by the template ids of the core, each with the name first and the description second.
  // Built on each call, because the texts come from the l that is passed in.
  const translated: Readonly<Record<string, readonly [name: string, description: string]>> = {
    welcome: [l.botTemplateWelcomeName, l.botTemplateWelcomeDescription],
    auto_role: [l.botTemplateAutoRoleName, l.botTemplateAutoRoleDescription],
    reaction_roles: [l.botTemplateReactionRolesName, l.botTemplateReactionRolesDescription],
    filter: [l.botTemplateFilterName, l.botTemplateFilterDescription],
    levels: [l.botTemplateLevelsName, l.botTemplateLevelsDescription],
    giveaway: [l.botTemplateGiveawayName, l.botTemplateGiveawayDescription],
    reminders: [l.botTemplateRemindersName, l.botTemplateRemindersDescription],
    polls: [l.botTemplatePollsName, l.botTemplatePollsDescription],
    fun: [l.botTemplateFunName, l.botTemplateFunDescription],
    announce: [l.botTemplateAnnounceName, l.botTemplateAnnounceDescription],
    empty: [l.botTemplateEmptyName, l.botTemplateEmptyDescription],
  }
  // An id without an entry gives undefined, and the core's own name and description step in.
  // "polls" gets translated texts, while a template that only the core knows still appears in the
  // list, in the core's words.
  return translated[id] ?? [name, description]
}

/** Translates the label of the giveaway's button, because the template's translated description mentions it. */
const withTranslatedButton = (l: L, template: TemplateView): TemplateView =>
  template.id === 'giveaway'
    ? { ...template, rules: template.rules.replaceAll('"Join"', `"${l.botTemplateGiveawayButton}"`) }
    : template

/**
 * Hands the whole template to close and not just its id, because the caller needs its rules twice:
 * to create the bot and to open the editor.
 */
const TemplatePicker = ({ close }: { readonly close: (template: TemplateView) => void }) => {
  const l = useL()
  return (
    <AppDialog title={l.botTemplatePickerTitle} width={520}>
      <p className={dialog.text}>{l.botTemplatePickerHint}</p>
      <div className={style.templates}>
        {core.botTemplates().map((template) => {
          // Only the shown words are replaced here; the id stays as it is and serves as the key of
          // the list entry.
          const [name, description] = wordsFor(l, template)
          // The button's label is translated when the person chooses, so the rules that reach the
          // caller, and through it the core, already hold the translated text. Templates other
          // than the giveaway are passed on unchanged.
          return (
            <ListItemButton
              key={template.id}
              data-key={`bot-template-${template.id}`}
              onClick={() => close(withTranslatedButton(l, template))}
            >
              <ListItemText primary={name} secondary={description} />
            </ListItemButton>
          )
        })}
      </div>
    </AppDialog>
  )
}

/** Returns the chosen template, or undefined if the person cancels. */
export const showTemplatePicker = () => showDialog<TemplateView>((close) => <TemplatePicker close={close} />)
