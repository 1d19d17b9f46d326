import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import {
  pmsTypes,
  type PmsCustomerList,
  type PmsFieldChange,
  type PmsFieldList,
} from '@api/operations/works/pmsFields.ts'

const path = 'api/pmsFieldItems'

/** Requests for the data fields of reservation systems. Administrators choose what these fields mean in the hotel. */
export const pmsFields = {
  getCustomers: (quorlID: Id) => ajax('api/pmsCustomers', { params: { quorlID } }).get<PmsCustomerList>(),
  getPmsFields: (customerID: Id) => ajax(path, { params: { customerID, types: pmsTypes.join() } }).get<PmsFieldList>(),
  updatePmsField: (customerID: Id, ID: Id, pmsField: PmsFieldChange['pmsField']) =>
    ajax(path, { params: { customerID } }).put<Answer>({ ID, pmsField }),
}
