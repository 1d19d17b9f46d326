import { safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { groupBy } from '@api/groupBy.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { ChecklistMeta } from '@api/tasks/checklists.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import { dueText } from '../workTexts.ts'

export interface TooltipLabel {
  name: string
  color?: string
}

/** Returns the labels of a work item without duplicates. Credits are included if they are the same in all cases. */
export function labelsOf(
  { works }: Pick<WorkGroup, 'works'>,
  config: Pick<OperationsConfig, 'getLabelByID'>,
): TooltipLabel[] {
  const workLabels = Object.values(works).flatMap(entry => entry.workLabels)
  const labels: TooltipLabel[] = []
  for (const [labelID, sameLabels] of groupBy(workLabels, workLabel => String(workLabel.labelID))) {
    const label = config.getLabelByID(labelID)
    if (!label) continue
    const credits = Number(sameLabels[0]!.credits ?? 0)
    const isSameInAllCases = sameLabels.every(workLabel => Number(workLabel.credits ?? 0) === credits)
    const name = credits && isSameInAllCases ? `${label.name} (${lang.amount(credits)})` : label.name
    labels.push({ name, color: safeColor(label.color) })
  }
  return labels
}

/** Returns the details of a work item, one per line. */
export function tooltipLines(work: WorkGroup, config: OperationsConfig): string[] {
  const { userID, credits, commentCount, checklistMeta } = work
  const reservations = reservationTexts(work, config)
  const tasks = (work.tasks ?? []).map(({ name }) => name)
  // Empty for units without a status, such as meters.
  const roomStatus = config.translateWorkUnitStatusToText(work.workUnit)
  const routineName = config.getRoutineByID(work.routineID)?.name ?? work.routineType

  const lines: string[] = []
  if (reservations.length) {
    lines.push(lang.labelled(lang.t('Reservations', 'housekeeping'), lang.list(reservations)))
  }
  if (tasks.length) lines.push(lang.labelled(lang.t('Task', 'housekeeping'), lang.list(tasks)))
  if (work.dueSince) lines.push(dueText(work))
  lines.push(lang.labelled(lang.t('Type', 'housekeeping'), routineName))
  if (Number(userID)) lines.push(people.fromName(userID))
  if (roomStatus) lines.push(lang.labelled(lang.t('Room status', 'housekeeping'), roomStatus))
  lines.push(lang.labelled(lang.t('Work status', 'housekeeping'), config.translateWorkStatusToText(work)))
  lines.push(lang.labelled(config.getCreditsWording(true), lang.amount(Number(credits))))
  if (commentCount) {
    lines.push(lang.tn('One comment', '%count comments', commentCount, 'housekeeping', { '%count': commentCount }))
  }
  if (checklistMeta.questCount) lines.push(checklistText(checklistMeta))
  return lines
}

/** Returns the cases of a room's work, such as "Departure" and "Arrival". Departing guests come first. */
function reservationTexts({ conditions, workUnit, routineType }: WorkGroup, config: OperationsConfig): string[] {
  if (workUnit.type !== 'location' || routineType === 'maintenance') return []
  const sortedConditions = conditions.toSorted((a, b) => Number(b === 'checkout') - Number(a === 'checkout'))
  return sortedConditions.map(config.translateSettingConditionToText)
}

/** Returns a text such as "Checklist: 3/5 done, 1 problem, 1 skipped". */
function checklistText({ questCount, done, problem, skipped }: ChecklistMeta): string {
  const doneText = lang.t('%doneFraction done', 'housekeeping', { '%doneFraction': `${done}/${questCount}` })
  const parts = [lang.labelled(lang.t('Checklist', 'housekeeping'), doneText)]
  if (problem) parts.push(lang.tn('1 problem', '%number problems', problem, 'housekeeping', { '%number': problem }))
  if (skipped) parts.push(lang.tn('1 skipped', '%number skipped', skipped, 'housekeeping', { '%number': skipped }))
  return lang.list(parts)
}
