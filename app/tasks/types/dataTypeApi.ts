import { ajax } from '@/core/requests/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { Answer, Id } from '@api/common.ts'
import type { CustomFieldSaveRequest, DataTypeSaveRequest, FieldModule, ManagedField } from '@api/tasks/customFields.ts'
import { hasSameColumn } from './dataTypes.ts'

const change = (module: FieldModule, path: string, body: object = {}) =>
  ajax(`${module === 'repair' ? 'repairTypes' : 'assetManagement'}/${path}`).change<Answer>(body)

async function confirmAndRemove(
  headline: string,
  text: string,
  remove: () => PromiseLike<Answer>,
  losses: string[] = [],
): Promise<boolean> {
  const description = losses.map(content => ({ content }))
  const yes = lang.t('Delete', 'asset')
  const isConfirmed = await confirmModal.ask({ headline, description, text, yes, danger: true })
  if (isConfirmed) await remove()
  return isConfirmed
}

const lossText = (useCount: number) =>
  lang.tn(
    'One entry will lose what was entered in this field.',
    '%count entries will lose what was entered in this field.',
    useCount,
    'asset',
    {
      '%count': useCount,
    },
  )

/** Requests that change custom fields and data types. */
export const dataTypeApi = {
  saveDataType: (module: FieldModule, type: DataTypeSaveRequest) => change(module, 'saveDataType', { ...type, module }),
  createCustomField: (module: FieldModule, field: CustomFieldSaveRequest) =>
    change(module, 'createCustomField', { ...field, module }),
  editCustomField: (module: FieldModule, field: CustomFieldSaveRequest) =>
    change(module, `editCustomField/${field.cfID}`, field),

  /**
   * Returns whether a field may get another type. If the new type stores its values in another column, existing values
   * would disappear: then the user is asked first.
   */
  async confirmTypeChange(
    { name, fieldType, useCount }: ManagedField,
    next: ManagedField['fieldType'],
  ): Promise<boolean> {
    if (!useCount || hasSameColumn(fieldType, next)) return true
    return confirmModal.ask({ headline: name, text: lossText(useCount), yes: lang.t('Save', 'tasks'), danger: true })
  },

  /**
   * Asks for confirmation, and returns whether the data type was deleted. `onlyThere` are the fields that no other data
   * type has: their values are hidden from then on.
   */
  deleteDataType(module: FieldModule, ID: Id, onlyThere: ManagedField[]): Promise<boolean> {
    const usedFields = onlyThere.filter(field => field.useCount)
    return confirmAndRemove(
      lang.t('Delete data type', 'asset'),
      lang.t('Really want to delete this data type?', 'asset'),
      () => change(module, `deleteDataType/${ID}`),
      usedFields.map(field => lang.labelled(field.name, lossText(field.useCount))),
    )
  },
  deleteCustomField: (module: FieldModule, { ID, useCount }: ManagedField) =>
    confirmAndRemove(
      lang.t('Delete custom field', 'asset'),
      useCount ? lossText(useCount) : lang.t('Really want to delete this custom field?', 'asset'),
      () => change(module, `deleteCustomField/${ID}`),
    ),
}
