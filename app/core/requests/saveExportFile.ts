import { saveFile } from '@/device/saveFile.ts'
import { base64ToBlob } from '../text.ts'

const xlsx = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Titles hold signs that file systems refuse. */
const fileName = (title: string) => title.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '') || 'export'

/** What an export answered, as the file that it stands for: the text of a CSV file, or an XLSX file as base64 text. */
export function exportFile(answer: unknown, name: string): File {
  const { csv } = answer as { csv?: string }
  // Without the mark in front, spreadsheets take umlauts for something else.
  if (csv !== undefined) return new File([`\uFEFF${csv}`], `${fileName(name)}.csv`, { type: 'text/csv' })
  return new File([base64ToBlob(answer as string)], `${fileName(name)}.xlsx`, { type: xlsx })
}

/** Puts an exported table on the device. */
export const saveExportFile = async (answer: unknown, name: string) => saveFile(exportFile(answer, name))
