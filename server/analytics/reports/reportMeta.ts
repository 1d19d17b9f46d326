import { dateOperators } from '../../../api/entries/reports.ts'
import { exportParams } from '../exports/askedTable.ts'
import { ofPaper } from '../../entries/reports/reportRoutes.ts'
import { idOrNothing, record, text, textOrNull } from '../../core/requests/schemas.ts'

const filters = record(
  {},
  {
    duration: textOrNull(40),
    fromDate: textOrNull(10),
    toDate: textOrNull(10),
    exportParams,
    ...ofPaper.properties,
  },
)
const detail = record(
  { key: text(100) },
  {
    operator: { enum: dateOperators },
    value: { anyOf: [textOrNull(500), idOrNothing] },
    valueTo: textOrNull(10),
  },
)

/** The schema of a report's settings in requests. The type of the report validates the rest. */
export const reportMeta = record(
  {},
  {
    filters,
    reportFields: { type: 'array', items: text(100), maxItems: 200 },
    reportFilterDetails: { type: 'array', items: detail, maxItems: 50 },
  },
)
