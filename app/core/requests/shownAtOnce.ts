/**
 * For changes without a "Save": the function that this gives shows a new value at once and sends it. When that is
 * refused, what the server has shows again, and the reason is thrown. Requests go out one after the other, and of
 * several quick changes the last one counts: how an earlier one ends no longer touches what shows. `taken` hears what
 * the server said to the last.
 */
export function shownAtOnce<T, Reply>(
  value: { value: T },
  send: (next: T) => Promise<Reply>,
  taken?: (reply: Reply) => void,
): (next: T) => Promise<void> {
  /** What the server has. */
  let saved: T
  /** What a component shows follows a moment later. */
  let wanted: T
  let isSending = false

  async function sendWanted(): Promise<void> {
    const sent = wanted
    let reply: Reply
    try {
      reply = await send(sent)
    } catch (failure) {
      if (wanted !== sent) return sendWanted()
      value.value = saved
      throw failure
    }
    saved = sent
    if (wanted !== sent) return sendWanted()
    // What was read meanwhile didn't know of it.
    value.value = sent
    taken?.(reply)
  }

  return async next => {
    if (!isSending) saved = value.value
    value.value = wanted = next
    if (isSending) return
    isSending = true
    await sendWanted().finally(() => (isSending = false))
  }
}
