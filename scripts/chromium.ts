import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chromium } from '@playwright/test'

function onPath(): string | undefined {
  for (const name of ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']) {
    try {
      return execFileSync('which', [name], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
    } catch {
      // Not under this name.
    }
  }
  return undefined
}

const bundled = () => (existsSync(chromium.executablePath()) ? chromium.executablePath() : undefined)

function attempt(command: string, ...args: string[]): void {
  try {
    execFileSync(command, args, { stdio: 'ignore' })
  } catch {
    // The next way is tried.
  }
}

/**
 * Of several such switches Chromium takes the last, so Playwright's own list is repeated here. The last two are the
 * address bar's pop-ups, which would start two more renderers for every context.
 */
const DISABLED_FEATURES = `AvoidUnnecessaryBeforeUnloadCheckSync DestroyProfileOnBrowserClose HttpsUpgrades
  HttpsFirstBalancedModeAutoEnable LensOverlay MediaRouter PaintHolding SuppressFullscreenFromUnfocusedView
  ThirdPartyStoragePartitioning AvoidCorsURLLoaderRestartOnRedirect TcpPortRandomizationWin OptimizationHints
  NetworkTimeServiceQuerying AimEnabled PreconnectToSearch WebUIOmniboxPopup WebUIOmniboxAimPopup`

export const CHROMIUM_ARGS = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  `--disable-features=${DISABLED_FEATURES.split(/\s+/).join(',')}`,
]

/** The browser for journeys and measurements: from CHROMIUM_PATH, the PATH, Playwright's own, or newly installed. */
export function findChromium(): string {
  const found = process.env.CHROMIUM_PATH || onPath() || bundled()
  if (found) return found
  console.log('Installing Chromium for the browser tests …')
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    attempt('apt-get', 'update')
    attempt('apt-get', 'install', '-y', 'chromium', 'fonts-noto-cjk')
  } else {
    attempt('npx', 'playwright', 'install', 'chromium')
  }
  const installed = onPath() || bundled()
  if (!installed) throw new Error('No Chromium found. Install one or set CHROMIUM_PATH to its program.')
  return installed
}
