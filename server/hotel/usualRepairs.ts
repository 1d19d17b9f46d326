import type { ParkingState } from '../../api/tasks.ts'
import type { Texts } from '../core/texts.ts'

/** Why repairs wait, and that they are numbered: a part of what quorl.json tells. Repairs on hold name the keys. */
export function usualRepairs({ t }: Texts) {
  const repairParkingStates: Record<string, ParkingState> = {
    spareParts: { type: 'spareParts', label: t('Waiting for spare parts', 'repairs'), requiresReason: true },
    guestInRoom: { type: 'guestInRoom', label: t('Guest in the room', 'repairs') },
    contractor: { type: 'contractor', label: t('Outside company comes', 'repairs') },
  }
  return { repairParkingStates, repairSettings: { numeration: 'continuous' }, guestSettings: { numeration: 'none' } }
}
