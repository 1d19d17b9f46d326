import { statTables } from '../../../api/analytics/columns.ts'
import { record, text } from '../../core/requests/schemas.ts'
import { completionFilters } from '../entries/completion.ts'
import { hotels } from '../requests.ts'

const flag = { type: 'boolean' }
const day = text(10)
const area = record({ name: text(200), quorlIDs: hotels })

/** What is asked of a table of figures. */
const asked = {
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

/** What a schedule keeps of it: the rest follows from its type and its days. */
export const exportParams = record({}, asked)
export const reportParams = { ...exportParams, required: ['table', 'quorlIds', 'startDate', 'endDate'] }
