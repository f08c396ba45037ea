/** The name under which the pages know this server's project; no project of the real cloud has it. */
export const PROJECT = 'demo-local';
