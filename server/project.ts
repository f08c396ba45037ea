/** ID of this server's project. No real cloud project has it. */
export const PROJECT = 'demo-local';
