import { statTables } from '../../../api/analytics/columns.ts'
import { record, text } from '../../core/requests/schemas.ts'
import { completionFilters } from '../entries/completion.ts'
import { hotels } from '../requests.ts'

const flag = { type: 'boolean' }
const day = text(10)
const area = record({ name: text(200), quorlIDs: hotels })

/** The parameters of a table of metrics. */
const tableProperties = {
  table: { enum: statTables },
  quorlIds: { ...hotels, minItems: 0 },
  startDate: day,
  endDate: day,
  selectedTool: text(100),
  type: text(100),
  startDateCompare: day,
  endDateCompare: day,
  area,
  areaCompare: area,
  perQuorl: flag,
  showAverage: flag,
  byPerson: flag,
  filters: record({}, completionFilters),
}

/** What a schedule stores. The rest follows from the type of the report and its date. */
export const exportParams = record({}, tableProperties)
export const reportParams = { ...exportParams, required: ['table', 'quorlIds', 'startDate', 'endDate'] }
