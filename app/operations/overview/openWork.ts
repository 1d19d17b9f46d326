import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
import type { WorkGroup } from '@api/operations/works/records.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { getUrlBaseForBasicSettingsType } from '../flavours.ts'
import type { House } from '../qvFinishSetup.ts'
import { bubbleLines } from './bubbleLines.ts'

type Choice = 'previousWork' | 'work' | 'followUpWork' | 'passOn' | 'cancel'

interface Opening {
  workList: WorkGroup[]
  house: House
  flavour: Flavour
  name: string
  /** Nobody has it, and this person may give it to somebody. */
  isToPassOn: boolean
  passOn(work: WorkGroup): unknown
}

const open = (flavour: Flavour, { ID }: Pick<WorkGroup, 'ID'>) =>
  router.push(`${getUrlBaseForBasicSettingsType(flavour)}/detail/${ID}`)

/** Opens a work. Where another one belongs to it, or nobody has it yet, this asks first. */
export async function openWorkDetailModal(work: WorkGroup, opening: Opening): Promise<unknown> {
  const { workList, house, flavour, name, isToPassOn, passOn } = opening
  const isKnown = (one?: WorkGroup) => (one && house.getRoutineByID(one.routineID) ? one : undefined)
  const works = {
    previousWork: isKnown(workList.find(({ ID }) => sameId(ID, work.previousWorkID))),
    work,
    followUpWork: isKnown(workList.find(({ previousWorkID }) => sameId(previousWorkID, work.ID))),
  }
  if (!works.previousWork && !works.followUpWork && !isToPassOn) return open(flavour, work)

  const named = (id: keyof typeof works): DialogButton<Choice>[] => {
    const type = works[id] && (house.getRoutineByID(works[id].routineID)?.name ?? works[id].routineType)
    return type ? [{ id, text: lang.t('Task: %type', 'housekeeping', { '%type': type }) }] : []
  }
  const chosen = await confirmModal.ask<Choice>({
    headline: lang.labelled(name, lang.t('Select task type', 'housekeeping')),
    description: bubbleLines(work, house).map(content => ({ content })),
    text: lang.t('Which view do you want to open?', 'housekeeping'),
    buttons: [
      ...(isToPassOn
        ? [{ id: 'passOn' as const, text: lang.t('Assign', 'housekeeping'), kind: 'primary' as const }]
        : []),
      ...named('previousWork'),
      ...named('work'),
      ...named('followUpWork'),
      { id: 'cancel', text: lang.t('Cancel', 'housekeeping') },
    ],
  })
  if (chosen === 'passOn') return passOn(work)
  const wanted = chosen && chosen !== 'cancel' && works[chosen]
  return wanted && open(flavour, wanted)
}
