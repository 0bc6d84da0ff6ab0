import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { freemem, totalmem } from 'node:os';
import type { ShellApp, ShellProcessMetric } from '../shell';
import type { BrowserProcess } from './browser';
import { run } from './run';

const KIB = 1024;

/** The system's memory; the swap figures are known on Linux only. */
export function systemMemory(): ReturnType<ShellApp['systemMemory']> {
  const memory = { total: Math.round(totalmem() / KIB), free: Math.round(freemem() / KIB) };
  if (process.platform !== 'linux') return memory;
  const info = readFileSync('/proc/meminfo', 'utf8');
  const read = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+) kB$`, 'm').exec(info)?.[1] ?? 0);
  return { ...memory, swapTotal: read('SwapTotal'), swapFree: read('SwapFree') };
}

const processTypes: Record<string, ShellProcessMetric['type']> = { renderer: 'renderer', GPU: 'gpu' };

/** Measures the program's processes; the share of the processor is that since the last look. */
export class ProcessMeter {
  private lastLook = new Map<number, { cpuSeconds: number; atMs: number }>();

  async measure(browser: BrowserProcess | null): Promise<ShellProcessMetric[]> {
    const { user, system } = process.cpuUsage();
    const processes = [
      { pid: process.pid, type: 'main' as const, cpuSeconds: (user + system) / 1e6 },
      ...(await browserProcesses(browser)),
    ];
    const memory = await privateMemory(processes.map(({ pid }) => pid));
    const atMs = performance.now();
    const lastLook = this.lastLook;
    this.lastLook = new Map(processes.map(({ pid, cpuSeconds }) => [pid, { cpuSeconds, atMs }]));
    return processes.map(({ pid, type, cpuSeconds }) => {
      const last = lastLook.get(pid);
      const share = last ? ((cpuSeconds - last.cpuSeconds) * 1000) / Math.max(1, atMs - last.atMs) : 0;
      return { pid, type, privateKb: memory.get(pid) ?? 0, cpuPercent: Math.max(0, share * 100) };
    });
  }
}

/**
 * The memory of the page's process. Browsers do not tell which process shows which page, but the program's own
 * is the largest that shows any.
 */
export async function pageMemoryKb(browser: BrowserProcess): Promise<number> {
  const renderers = (await browserProcesses(browser)).filter(({ type }) => type === 'renderer');
  return Math.max(0, ...(await privateMemory(renderers.map(({ pid }) => pid))).values());
}

async function browserProcesses(browser: BrowserProcess | null) {
  if (!browser) return [];
  const { processInfo } = await browser.connection.browser.send('SystemInfo.getProcessInfo');
  return processInfo.map(({ id, type, cpuTime }) => ({
    pid: id,
    type: processTypes[type] ?? ('utility' as const),
    cpuSeconds: cpuTime,
  }));
}

/** Private memory in KiB by process id. */
async function privateMemory(pids: number[]): Promise<Map<number, number>> {
  if (process.platform === 'linux') {
    const found = await Promise.all(pids.map(async (pid) => [pid, await memoryFromProc(pid)] as const));
    return new Map(found.filter((entry): entry is [number, number] => entry[1] !== null));
  }
  const [command, args] =
    process.platform === 'win32'
      ? [
          'powershell.exe',
          [
            '-NoProfile',
            '-Command',
            `Get-Process -Id ${pids.join(',')} -ErrorAction SilentlyContinue | ForEach-Object { "$($_.Id) $([math]::Round($_.PrivateMemorySize64 / 1024))" }`,
          ],
        ]
      : ['ps', ['-o', 'pid=,rss=', '-p', pids.join(',')]];
  const { output } = await run(command as string, args as string[]);
  return new Map(
    output
      .split('\n')
      .map((line) => line.trim().split(/\s+/).map(Number))
      .filter(([pid, kb]) => pid && kb)
      .map(([pid, kb]) => [pid!, kb!]),
  );
}

/** The system walks through all the process's pages for it, which takes a while. */
async function memoryFromProc(pid: number): Promise<number | null> {
  try {
    const rollup = await readFile(`/proc/${pid}/smaps_rollup`, 'utf8');
    return [...rollup.matchAll(/^Private_\w+:\s+(\d+) kB$/gm)].reduce((sum, [, kb]) => sum + Number(kb), 0);
  } catch {
    return null; // ended meanwhile, or not readable for us
  }
}
