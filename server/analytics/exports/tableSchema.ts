import { statTables } from '../../../api/analytics/columns.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { completionFilters } from '../entries/completion.ts'
import { hotels } from '../requests.ts'

const flag = { type: 'boolean' }
const day = stringSchema(10)
const area = objectSchema({ name: stringSchema(200), quorlIDs: hotels })

/** The parameters of a table of metrics. */
const tableProperties = {
  table: { enum: statTables },
  quorlIds: { ...hotels, minItems: 0 },
  startDate: day,
  endDate: day,
  selectedTool: stringSchema(100),
  type: stringSchema(100),
  startDateCompare: day,
  endDateCompare: day,
  area,
  areaCompare: area,
  perQuorl: flag,
  showAverage: flag,
  byPerson: flag,
  filters: objectSchema({}, completionFilters),
}

/**
 * Schema of the table settings that a scheduled report stores. The other settings follow from the report's type and
 * date.
 */
export const exportParams = objectSchema({}, tableProperties)
export const reportParams = { ...exportParams, required: ['table', 'quorlIds', 'startDate', 'endDate'] }
