/*
 * Builds the short text that tells which answer an item expects. The item type decides first, and
 * the kind of response only for the remaining types. Number limits, status options, follow-ups and
 * tags each add their details, and the text tables are exported for use elsewhere.
 */
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { FollowUpKind, Quest, QuestMeta } from '@api/tasks/checklists.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import { isCheckpoint, metaOf, needsNfc, needsTag } from '@api/tasks/quests.ts'
import { followUpKind } from '../answers/followUp.ts'
import { hasTag } from '../quests.ts'

/**
 * Without undefined, this can key a `Record`, so a new option won't compile until it has a text
 * below.
 */
export type StatusOption = NonNullable<QuestMeta['statusOption']>

/**
 * A function rather than a constant, so that the texts are looked up on each call and not once on
 * import.
 */
export const statusTexts = (): Record<StatusOption, string> => ({
  'y/n': lang.t('Yes / no', 'checklist'),
  'o/n': lang.t('OK / not OK', 'checklist'),
  'y/n/a': lang.t('Yes / no / N/A', 'checklist'),
  'o/n/a': lang.t('OK / not OK / N/A', 'checklist'),
})

/**
 * `||` also replaces an empty custom wording with the default text, which `??` would keep.
 */
export const followUpTexts = (): Record<FollowUpKind, string> => ({
  repair: lang.t('Repair', 'checklist'),
  task: lang.t('Task', 'checklist'),
  guest: lang.t('Guest request', 'checklist'),
  handover: ucfirst(currentGlobals.value?.wording?.handover || lang.t('Handover', 'checklist')),
})

/** Formats the minimum or maximum of a number in the user's language. Returns the text itself if it isn't a number. */
export function boundText(bound = ''): string {
  const number = parseStoredNumber(bound)
  return number ? lang.number(number) : bound
}

function numberText({ numberMin, numberMax }: QuestMeta): string {
  const bounds = { '%min': boundText(numberMin), '%max': boundText(numberMax) }
  // These checks use the stored text, not the parsed number, so a minimum of '0' counts as set:
  // '0' and '10' give "Number from 0 to 10".
  if (numberMin && numberMax) return lang.t('Number from %min to %max', 'checklist', bounds)
  if (numberMin) return lang.t('Number, %min or higher', 'checklist', bounds)
  return numberMax ? lang.t('Number up to %max', 'checklist', bounds) : lang.t('Number', 'checklist')
}

function statusText(quest: Quest): string {
  const { statusOption = 'y/n' } = metaOf(quest)
  const optionsText = statusTexts()[statusOption]
  const kind = followUpKind(quest)
  if (!kind) return optionsText
  // The follow-up belongs to the negative answer, whose name depends on the option: 'o/n' with a
  // repair gives "OK / not OK · Not OK → Repair".
  const noText = statusOption.startsWith('y') ? lang.t('No', 'checklist') : lang.t('Not OK', 'checklist')
  return `${optionsText} · ${noText} → ${followUpTexts()[kind]}`
}

function tagText(quest: Quest): string {
  if (!needsTag(quest)) return ''
  const requirement = needsNfc(quest)
    ? lang.t('NFC tag required', 'checklist')
    : lang.t('QR tag or NFC tag required', 'checklist')
  return hasTag(quest) ? `${requirement} · ${lang.t('Tag setup completed', 'checklist')}` : requirement
}

/** Describes the kind of answer that an item expects, such as a number. Empty for a mere checkbox. */
export function expectedAnswerText(quest: Quest): string {
  const { questType, response } = quest
  if (questType === 'status') return statusText(quest)
  if (questType === 'measurement') return lang.t('Measurement', 'checklist')
  // Must come before the check for 'none', because a checkpoint can have that response and would
  // lose its tag text.
  if (isCheckpoint(quest)) return tagText(quest)
  if (questType === 'headline' || response === 'none') return ''
  if (response === 'number') return numberText(metaOf(quest))
  if (response === 'select') {
    return lang.labelled(lang.t('Dropdown', 'checklist'), lang.list(metaOf(quest).selectOptions ?? []))
  }
  // Whatever is left counts as text, including 'optional'.
  return response === 'required' ? lang.t('Text, required', 'checklist') : lang.t('Text', 'checklist')
}
