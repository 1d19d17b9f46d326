import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos, type IntentRecord } from '@/core/pages/stavoraIntent.ts'
import type { Id } from '@api/common.ts'

/** By which way somebody came to a form, and what she brought along. */
export interface FormOpening extends IntentInfos {
  /** The record of a draft to go on with. */
  draftID?: Id
  /** A template that is changed itself, or a new one. */
  editTemplateID?: Id
  createTemplate?: boolean
  templateCategoryID?: Id
  /** Whoever asked for the entry. */
  intent?: IntentRecord
}

const known = (infos: object) =>
  Object.fromEntries(Object.entries(infos).filter(([, value]) => value !== undefined && value !== null && value !== ''))

/** What stands in the address of a form. To be read once: it changes when the form is left. */
export const givenToForm = () => {
  const { params, query } = router.currentRoute.value
  return { ...query, ...params } as Partial<Record<string, string>>
}

export function formOpening(): FormOpening {
  const given = givenToForm()
  const intent = given.intentID ? stavoraIntent.get(given.intentID) : undefined
  return {
    ...given,
    ...known(intent?.infos ?? {}),
    draftID: given.draftID,
    editTemplateID: given.editTemplateID,
    createTemplate: Boolean(given.createTemplate),
    templateCategoryID: given.cat,
    intent,
  }
}
