import type { Id } from '../../api/common.ts'
import type { PdfSettings } from '../../api/entries/pdf.ts'
import type { FastifyInstance } from 'fastify'
import { requireCurrentQuorl, requireQuorl } from '../core/org/access.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'

const defaultParts = {
  description: 1,
  text: 1,
  checklist: 1,
  checklistDetails: 1,
  comments: 1,
  attachements: 1,
  format: 'portrait',
}

/** Route for a hotel's default PDF settings. */
export function pdfSettingRoutes(app: FastifyInstance) {
  app.post(
    '/pdf/getDefaultPDFSettings',
    { schema: { body: objectSchema<{ quorlID?: Id }>({}, { quorlID: idSchema }) } },
    (request): PdfSettings => {
      const { quorlID } = request.body
      const printingQuorlID = quorlID ? requireQuorl(request, quorlID) : requireCurrentQuorl(request)
      const { name } = app.db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', printingQuorlID)!
      return {
        success: true,
        pdfOption: {
          fontSize: 9,
          tasks: defaultParts,
          handover: defaultParts,
          news: defaultParts,
          ideas: defaultParts,
          handbook: defaultParts,
          housekeeping: { format: 'portrait', labels: 1 },
          calendar: { ...defaultParts, time: { startHour: 6, endHour: 22 } },
          header: { left: name, center: '', right: '%date' },
          footer: { left: '', center: '', right: '%page / %pages' },
        },
      }
    },
  )
}
