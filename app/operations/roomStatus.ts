import { ajax } from '@/core/requests/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import type { Answer, Id } from '@api/common.ts'
import type { OperationsConfig } from './qvFinishSetup.ts'

type StatusAnswer = Answer & { newWorkCreated?: Id }

/** Lets a manager change the status of rooms. Returns undefined if they cancel. */
export async function changeRoomStatus(
  unitIDs: Id[],
  config: OperationsConfig,
  fromWorkID: Id = '',
): Promise<StatusAnswer | undefined> {
  const housekeepingStatus = await chooseOption(
    lang.t('Room status', 'housekeeping'),
    config.getAvailableHousekeepingStati().map(value => ({ value, text: config.translateWorkUnitStatus(value) })),
  )
  if (!housekeepingStatus) return undefined
  const unitID = unitIDs.length > 1 ? unitIDs : unitIDs[0]
  return ajax('housekeeping/workUnit/setStatus').change<StatusAnswer>({ fromWorkID, unitID, housekeepingStatus })
}
