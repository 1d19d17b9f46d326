import { saveFile } from '@/device/saveFile.ts'
import { base64ToBlob } from '../text.ts'

const xlsx = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Replaces characters that file systems don't allow. */
const fileName = (title: string) => title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '') || 'export'

/** Converts the response of an export to a file. It is the text of a CSV file, or an XLSX file as Base64. */
export function exportFile(response: unknown, name: string): File {
  const { csv } = response as { csv?: string }
  // Without the byte order mark, spreadsheets misread umlauts.
  if (csv !== undefined) return new File([`\uFEFF${csv}`], `${fileName(name)}.csv`, { type: 'text/csv' })
  return new File([base64ToBlob(response as string)], `${fileName(name)}.xlsx`, { type: xlsx })
}

export const saveExportFile = async (response: unknown, name: string) => saveFile(exportFile(response, name))
