import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { flavourPath } from '../flavours.ts'
import type { OperationsConfig } from '../qvFinishSetup.ts'
import { tooltipLines } from './tooltipLines.ts'

type Choice = 'previousWork' | 'work' | 'followUpWork' | 'passOn' | 'cancel'

interface OpenWorkOptions {
  workList: WorkGroup[]
  config: OperationsConfig
  flavour: Flavour
  name: string
  /** Whether the work is unassigned and the user may assign it. */
  isToPassOn: boolean
  passOn(work: WorkGroup): unknown
}

const openPage = (flavour: Flavour, { ID }: Pick<WorkGroup, 'ID'>) =>
  router.push(`${flavourPath(flavour)}/detail/${ID}`)

/** Opens a work item. Asks first if there is related work, or if it can be assigned. */
export async function openWorkItem(work: WorkGroup, options: OpenWorkOptions): Promise<unknown> {
  const { workList, config, flavour, name, isToPassOn, passOn } = options
  const hasKnownRoutine = ({ routineID }: WorkGroup) => Boolean(config.getRoutineByID(routineID))
  const previousWork = workList.find(({ ID }) => sameId(ID, work.previousWorkID))
  const followUpWork = workList.find(({ previousWorkID }) => sameId(previousWorkID, work.ID))
  const works = {
    previousWork: previousWork && hasKnownRoutine(previousWork) ? previousWork : undefined,
    work,
    followUpWork: followUpWork && hasKnownRoutine(followUpWork) ? followUpWork : undefined,
  }
  if (!works.previousWork && !works.followUpWork && !isToPassOn) return openPage(flavour, work)

  const buttons: DialogButton<Choice>[] = []
  if (isToPassOn) buttons.push({ id: 'passOn', text: lang.t('Assign', 'housekeeping'), kind: 'primary' })
  for (const id of ['previousWork', 'work', 'followUpWork'] as const) {
    const type = works[id] && (config.getRoutineByID(works[id].routineID)?.name ?? works[id].routineType)
    if (type) buttons.push({ id, text: lang.t('Task: %type', 'housekeeping', { '%type': type }) })
  }
  buttons.push({ id: 'cancel', text: lang.t('Cancel', 'housekeeping') })

  const choice = await confirmModal.ask<Choice>({
    headline: lang.labelled(name, lang.t('Select task type', 'housekeeping')),
    description: tooltipLines(work, config).map(content => ({ content })),
    text: lang.t('Which view do you want to open?', 'housekeeping'),
    buttons,
  })
  if (!choice || choice === 'cancel') return undefined
  if (choice === 'passOn') return passOn(work)
  return openPage(flavour, works[choice]!)
}
