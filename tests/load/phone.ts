import type { CDPSession, Page } from '@playwright/test';

const SLOWED = 4;
const MEGABIT = 1_000_000 / 8;

export const PHONE = { viewport: { width: 390, height: 844 } };
export const SLOWNESS = `processor ${SLOWED} times slowed, 10 Mbit/s with 40 ms`;

/** Makes a page as slow as it is on a middling phone with a middling connection. */
export async function slowDown(page: Page): Promise<CDPSession> {
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
  await device.send('Network.enable');
  await device.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 40,
    downloadThroughput: 10 * MEGABIT,
    uploadThroughput: 5 * MEGABIT,
  });
  return device;
}
