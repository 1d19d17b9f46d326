import { safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { lang } from '@/i18n/lang.ts'
import { groupBy } from '@api/groupBy.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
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
  const entries = Object.values(works).flatMap(({ workLabels }) => workLabels)
  return [...groupBy(entries, ({ labelID }) => String(labelID))].flatMap(([ID, own]) => {
    const label = config.getLabelByID(ID)
    if (!label) return []
    const credits = Number(own[0]!.credits ?? 0)
    const isAgreed = credits && own.every(one => Number(one.credits ?? 0) === credits)
    return { name: isAgreed ? `${label.name} (${lang.amount(credits)})` : label.name, color: safeColor(label.color) }
  })
}

/** Returns the details of a work item, one per line. */
export function tooltipLines(work: WorkGroup, config: OperationsConfig): string[] {
  const { conditions, workUnit, task, credits, commentCount, checklistMeta } = { task: undefined, ...work }
  const { questCount, done, problem, skipped } = checklistMeta
  // Empty for units without a status, such as meters.
  const state = config.translateWorkUnitStatusToText(workUnit)
  const line = lang.labelled
  // Departing guests come first.
  const reservations = conditions
    .toSorted((a, b) => Number(b === 'checkout') - Number(a === 'checkout'))
    .map(config.translateSettingConditionToText)
  const tasks = work.tasks?.map(({ name }) => name) ?? (task ? [task] : [])
  return [
    ...(workUnit.type === 'location' && work.routineType !== 'maintenance' && reservations.length
      ? [line(lang.t('Reservations', 'housekeeping'), lang.list(reservations))]
      : []),
    ...(tasks.length ? [line(lang.t('Task', 'housekeeping'), lang.list(tasks))] : []),
    ...(work.dueSince ? [dueText(work)] : []),
    line(lang.t('Type', 'housekeeping'), config.getRoutineByID(work.routineID)?.name ?? work.routineType),
    ...(Number(work.userID) ? [people.fromName(work.userID)] : []),
    ...(state ? [line(lang.t('Room status', 'housekeeping'), state)] : []),
    line(lang.t('Work status', 'housekeeping'), config.translateWorkStatusToText(work)),
    line(config.getCreditsWording(true), lang.amount(Number(credits))),
    ...(commentCount
      ? [lang.tn('One comment', '%count comments', commentCount, 'housekeeping', { '%count': commentCount })]
      : []),
    ...(questCount
      ? [
          lang.list([
            line(
              lang.t('Checklist', 'housekeeping'),
              lang.t('%doneFraction done', 'housekeeping', { '%doneFraction': `${done}/${questCount}` }),
            ),
            problem && lang.tn('1 problem', '%number problems', problem, 'housekeeping', { '%number': problem }),
            skipped && lang.tn('1 skipped', '%number skipped', skipped, 'housekeeping', { '%number': skipped }),
          ]),
        ]
      : []),
  ]
}
