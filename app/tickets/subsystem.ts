import type { Subsystem } from '../frame/subsystem';
import { drawMaintenanceDashboard } from './maintenance-dashboard';

/** What is not as it should be, until somebody has repaired it and the office has closed it. */
export const tickets = { ready: drawMaintenanceDashboard } satisfies Subsystem;
