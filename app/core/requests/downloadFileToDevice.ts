import { saveFile } from '@/device/saveFile.ts'
import { ajax } from './ajax.ts'

/** Asks for a file and puts it on the device. */
export async function downloadFileToDevice(path: string, body?: unknown): Promise<void> {
  await saveFile(await (body === undefined ? ajax(path).get<File>() : ajax(path).post<File>(body)))
}
