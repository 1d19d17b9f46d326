const launched = (executablePath = '/usr/bin/chromium') => ({
  executablePath,
  args: ['--disable-background-networking', '--disable-component-update', '--disable-sync', '--no-first-run'],
})

/** Without windows and menus of its own it takes a third less of the machine. */
export const leanBrowser = launched(process.env.HEADLESS_SHELL ?? process.env.CHROMIUM)

/** Takes pushed messages, too. */
export const fullBrowser = launched(process.env.CHROMIUM)
