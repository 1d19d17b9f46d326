import { median, signIn, slowPage, type Hotel, type Row } from './harness.ts'

const length = 100_000

/** Fills the field by a paste, then times each key until its letter is laid out. */
async function timeKeys(length: number): Promise<number[]> {
  const field = document.querySelector<HTMLElement>('[role=textbox][contenteditable]')!
  const clipboardData = new DataTransfer()
  const paragraph = '<p>Check the <b>minibar</b>, the <a href="/news/show/1">list</a> and the windows.</p>'
  clipboardData.setData('text/html', paragraph.repeat(length / paragraph.length))
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  const times: number[] = []
  while (times.length < 30) {
    await new Promise(done => setTimeout(done, 50))
    const start = performance.now()
    document.execCommand('insertText', false, 'x')
    // What follows from it is done before any other work begins.
    for (let step = 0; step < 5; step++) await Promise.resolve()
    field.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return times
}

/** A chapter of the handbook, written on an old phone. */
export async function longText(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newVisitor()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  await page.goto('/#!/news/detail/1')
  await page.getByRole('textbox', { name: 'Comment...' }).click()
  await page.getByRole('toolbar').waitFor()
  const times = await page.evaluate(timeKeys, length)
  await visitor.close()
  return [{ what: 'A key press in a text of 100,000 characters', measured: median(times), wanted: 50, unit: 'ms' }]
}
