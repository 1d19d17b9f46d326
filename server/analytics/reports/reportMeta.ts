import { dateOperators } from '../../../api/entries/reports.ts'
import { exportParams } from '../exports/tableSchema.ts'
import { pdfRequestSchema } from '../../entries/reports/reportRoutes.ts'
import { optionalIdSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'

const filters = objectSchema(
  {},
  {
    duration: nullableStringSchema(40),
    fromDate: nullableStringSchema(10),
    toDate: nullableStringSchema(10),
    exportParams,
    ...pdfRequestSchema.properties,
  },
)
const detail = objectSchema(
  { key: stringSchema(100) },
  {
    operator: { enum: dateOperators },
    value: { anyOf: [nullableStringSchema(500), optionalIdSchema] },
    valueTo: nullableStringSchema(10),
  },
)

/** The schema of a report's settings in requests. The type of the report validates the rest. */
export const reportMeta = objectSchema(
  {},
  {
    filters,
    reportFields: { type: 'array', items: stringSchema(100), maxItems: 200 },
    reportFilterDetails: { type: 'array', items: detail, maxItems: 50 },
  },
)
