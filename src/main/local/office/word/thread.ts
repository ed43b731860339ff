import { parentPort, workerData } from 'node:worker_threads';
import { prepareWordFile } from './prepare.ts';

parentPort?.postMessage(await prepareWordFile(workerData));
