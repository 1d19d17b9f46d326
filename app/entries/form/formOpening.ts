import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos, type IntentRecord } from '@/core/pages/stavoraIntent.ts'
import type { Id } from '@api/common.ts'

/** How a form was opened, such as for a draft or a template, with the initial data for it. */
export interface FormOpening extends IntentInfos {
  draftID?: Id
  /** Set if a template is edited, or a new one created. */
  editTemplateID?: Id
  createTemplate?: boolean
  templateCategoryID?: Id
  /** The request of another page that waits for the new entry. */
  intent?: IntentRecord
}

const omitEmpty = (infos: object) =>
  Object.fromEntries(Object.entries(infos).filter(([, value]) => value !== undefined && value !== null && value !== ''))

/** The parameters in the form's URL. Read them once, since the URL changes when the user leaves the form. */
export const openingParams = () => {
  const { params, query } = router.currentRoute.value
  return { ...query, ...params } as Partial<Record<string, string>>
}

export function formOpening(): FormOpening {
  const params = openingParams()
  const intent = params.intentID ? stavoraIntent.get(params.intentID) : undefined
  return {
    ...params,
    ...omitEmpty(intent?.infos ?? {}),
    draftID: params.draftID,
    editTemplateID: params.editTemplateID,
    createTemplate: Boolean(params.createTemplate),
    templateCategoryID: params.cat,
    intent,
  }
}
