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
export async function openWorkItem(work: WorkGroup, opening: OpenWorkOptions): Promise<unknown> {
  const { workList, config, flavour, name, isToPassOn, passOn } = opening
  const isKnown = (one?: WorkGroup) => (one && config.getRoutineByID(one.routineID) ? one : undefined)
  const works = {
    previousWork: isKnown(workList.find(({ ID }) => sameId(ID, work.previousWorkID))),
    work,
    followUpWork: isKnown(workList.find(({ previousWorkID }) => sameId(previousWorkID, work.ID))),
  }
  if (!works.previousWork && !works.followUpWork && !isToPassOn) return openPage(flavour, work)

  const buttonsFor = (id: keyof typeof works): DialogButton<Choice>[] => {
    const type = works[id] && (config.getRoutineByID(works[id].routineID)?.name ?? works[id].routineType)
    return type ? [{ id, text: lang.t('Task: %type', 'housekeeping', { '%type': type }) }] : []
  }
  const chosen = await confirmModal.ask<Choice>({
    headline: lang.labelled(name, lang.t('Select task type', 'housekeeping')),
    description: tooltipLines(work, config).map(content => ({ content })),
    text: lang.t('Which view do you want to open?', 'housekeeping'),
    buttons: [
      ...(isToPassOn
        ? [{ id: 'passOn' as const, text: lang.t('Assign', 'housekeeping'), kind: 'primary' as const }]
        : []),
      ...buttonsFor('previousWork'),
      ...buttonsFor('work'),
      ...buttonsFor('followUpWork'),
      { id: 'cancel', text: lang.t('Cancel', 'housekeeping') },
    ],
  })
  if (chosen === 'passOn') return passOn(work)
  const selectedWork = chosen && chosen !== 'cancel' && works[chosen]
  return selectedWork && openPage(flavour, selectedWork)
}
