import type { CDPSession, Page } from '@playwright/test';

const CPU_SLOWDOWN = 4;
const MEGABIT = 1_000_000 / 8;

export const PHONE = { viewport: { width: 390, height: 844 } };
export const SLOWNESS = `processor ${CPU_SLOWDOWN} times slowed, 10 Mbit/s with 40 ms`;

/**
 * Measures how long a page takes for a fixed piece of work, in ms. Other times are given as multiples of it, because
 * machines differ in speed.
 */
export async function timeFixedWork(page: Page) {
  fixedWork = await page.evaluate(() => {
    const times = Array.from({ length: 7 }, () => {
      const began = performance.now();
      const words = Array.from({ length: 20_000 }, (_, number) => `${(number * 7919) % 20_011} parola`);
      const counted = new Map(
        words.sort().map((word) => [word, JSON.stringify({ word, length: word.length })]),
      );
      if (JSON.parse(`[${[...counted.values()]}]`).length !== counted.size) throw new Error('Miscounted.');
      return performance.now() - began;
    });
    return times.sort((one, other) => one - other)[3]!;
  });
  console.log(`\nA fixed piece of work takes this page ${fixedWork.toFixed(1)} ms`);
}

let fixedWork = Number.NaN;

/** Formats a time in ms and, in brackets, as a multiple of the time that `timeFixedWork` measured last. */
export const timeText = (time: number) =>
  `${`${Math.round(time)} ms`.padStart(8)} ${`(${(time / fixedWork).toFixed(1)}x)`.padStart(8)}`;

/** Makes a page about as slow as on a phone with a mobile connection. */
export async function slowDown(page: Page): Promise<CDPSession> {
  const device = await page.context().newCDPSession(page);
  await device.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN });
  await device.send('Network.enable');
  await device.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 40,
    downloadThroughput: 10 * MEGABIT,
    uploadThroughput: 5 * MEGABIT,
  });
  return device;
}
