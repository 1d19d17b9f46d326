import { saveFile } from '@/device/saveFile.ts'
import { ajax } from './ajax.ts'
import { forFiles } from './patience.ts'

export async function downloadFileToDevice(path: string, body?: unknown): Promise<void> {
  const request = ajax(path, { patience: forFiles })
  await saveFile(await (body === undefined ? request.get<File>() : request.post<File>(body)))
}
