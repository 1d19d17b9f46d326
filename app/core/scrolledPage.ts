/** Whether somebody comes back to a page that she had scrolled: it has to be as high as it was from the start. */
export const isScrolledPage = () => Number(window.history.state?.scroll?.top ?? 0) > 0
