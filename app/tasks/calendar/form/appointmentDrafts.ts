import { draftListener } from '@/entries/form/draftListener.ts'
import type { SaveContext } from './appointmentRequest.ts'

/** Leads whoever goes on with the draft of an appointment to its form. */
export const appointmentDrafts = draftListener(({ ID, itemType, quorlID, options }) => {
  if (itemType !== 'calendar') return undefined
  const {
    taskID,
    dayID = 0,
    editMode = 'onlyMe',
  } = (options.originalPostID ?? {}) as Partial<SaveContext['changed']> & object
  const path = options.isEdit && taskID ? `edit/${taskID}/${dayID}/${editMode}` : `createApp/${quorlID}`
  return `/calendar/${path}?draftID=${ID}`
})
